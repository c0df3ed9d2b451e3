import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import './FileManagerListHeading.css'

/** The titles over the columns of a list, which stay while its rows scroll. */
export function FileManagerListHeading() {
  useAppLanguage()
  return (
    <div className="file-list-heading" aria-hidden="true">
      <div className="file-list-titles">
        <span>{t('文件')}</span>
        <span className="file-row-folder">{t('文件夹')}</span>
        <span className="file-row-size">{t('大小')}</span>
        <span className="file-row-time">{t('修改时间')}</span>
      </div>
    </div>
  )
}
