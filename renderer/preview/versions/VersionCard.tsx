import type { CanvasAssetVersion } from '../../canvascore/model/canvasElement'
import { Check, CircleX, History, Pencil } from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { ToolButton, type ToolButtonProps } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'
import { formatVersionTime } from '../../shell/language/timeText'
import { versionOriginLabel, versionUserNote } from './versionTexts'

export interface VersionCardProps {
  readonly version: CanvasAssetVersion
  /** Its content is in the file. */
  readonly isCurrent: boolean
  readonly isPreviewed: boolean
  readonly isApplying: boolean
  readonly isIgnoring: boolean
  onSelect(): void
  onRestore(): void
  onIgnore(): void
  onEditNote(): void
}

export function VersionCard(props: VersionCardProps) {
  const { version, isCurrent, isPreviewed, isApplying, isIgnoring } = props
  const { number } = version
  const isPending = version.state === 'pending' && !isCurrent
  const origin = versionOriginLabel(version)
  const note = versionUserNote(version)
  return (
    <li className={joinClasses('version-card', isCurrent && 'is-current', isPreviewed && 'is-previewed')}>
      <button
        type="button"
        className="version-select"
        aria-label={t('预览 V{0}', number)}
        aria-pressed={isPreviewed}
        onClick={props.onSelect}
      />
      <div>
        <b>V{number}</b>
        <span className="cut-text" title={origin}>
          {origin}
        </span>
        {isCurrent && <span className="preview-badge">{t('当前')}</span>}
        {isPending && <span className="preview-badge preview-badge-waiting">{t('待确认')}</span>}
        <span className="version-actions">
          <Action
            icon={isCurrent || isPending ? Check : History}
            label={t(isCurrent ? '当前版本' : isPending ? '应用到源文件' : '恢复并应用')}
            aria-label={
              isCurrent
                ? t('V{0} 是当前版本', number)
                : isPending
                  ? t('将 V{0} 应用到源文件', number)
                  : t('恢复 V{0} 并应用', number)
            }
            className={joinClasses(isPending && 'version-next', isApplying && 'is-working')}
            disabled={isCurrent || isApplying}
            onClick={props.onRestore}
          />
          {isPending && (
            <Action
              icon={CircleX}
              label={t('忽略此更新')}
              aria-label={t('忽略 V{0} 更新', number)}
              className={joinClasses(isIgnoring && 'is-working')}
              disabled={isIgnoring}
              onClick={props.onIgnore}
            />
          )}
          <Action
            icon={Pencil}
            label={t('编辑备注')}
            aria-label={t('编辑 V{0} 备注', number)}
            onClick={props.onEditNote}
          />
        </span>
      </div>
      <time className="even-figures" dateTime={version.createdAt}>
        {formatVersionTime(version.createdAt)}
        {isPreviewed && !isCurrent && <em>{t('预览中')}</em>}
      </time>
      {note && <p>{note}</p>}
    </li>
  )
}

function Action({ label, ...button }: ToolButtonProps & { readonly label: string }) {
  return (
    <Tooltip content={label}>
      <ToolButton size="sm" {...button} />
    </Tooltip>
  )
}
