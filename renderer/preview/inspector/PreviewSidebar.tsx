import { getCanvasAssetModifiedTime, getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { LayoutRight } from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { formatPreviewFileSize } from '../../shell/language/fileSizeText'
import { t } from '../../shell/language/t'
import { formatDateTime } from '../../shell/language/timeText'
import './PreviewSidebar.css'
import type { PreviewSidebarProps } from './PreviewSidebarProps'

/** The panel beside the shown file: what it is. */
export function PreviewSidebar({ open, element, imageSize, onClose }: PreviewSidebarProps) {
  const { asset } = element
  const properties = [
    [t('尺寸'), imageSize && `${imageSize.width} × ${imageSize.height}`],
    [t('大小'), formatPreviewFileSize(asset.size)],
    [t('文件路径'), asset.sourceRelativePath],
    [t('创建时间'), formatDateTime(asset.createdAt)],
    [t('修改时间'), formatDateTime(getCanvasAssetModifiedTime(element))],
  ]
  return (
    <aside
      className={joinClasses('preview-sidebar', open && 'preview-sidebar-open')}
      aria-label={t('素材详情')}
      inert={!open}
    >
      <header>
        <h2 className="cut-text">{getCanvasAssetName(element)}</h2>
        <Tooltip content={t('收起信息栏')}>
          <ToolButton icon={LayoutRight} aria-label={t('收起信息栏')} onClick={onClose} />
        </Tooltip>
      </header>
      <dl className="even-figures">
        {properties.map(
          ([label, value]) =>
            value && (
              <div key={label}>
                <dt>{label}</dt>
                <dd className="cut-text" title={value}>
                  {value}
                </dd>
              </div>
            ),
        )}
      </dl>
    </aside>
  )
}
