import { useLayoutEffect, useState } from 'react'
import { pathExtension } from '../../../contracts/assets/pathParts'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { isVideoSource } from '../../canvascore/media/mediaSources'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { joinClasses } from '../../shell/kit/joinClasses'
import { t } from '../../shell/language/t'
import { RELATION_INSPECTOR_TAB_VISIBLE } from '../../shell/switches'
import { AssetVersionPanel } from '../versions/AssetVersionPanel'
import { AssetRelationPanel } from './AssetRelationPanel'
import { FileNote } from './FileNote'
import { FilePalette } from './FilePalette'
import { FileProperties } from './FileProperties'
import './PreviewSidebar.css'
import type { InspectorTab, PreviewSidebarProps } from './PreviewSidebarProps'
import { useCopiedText } from './useCopiedText'

const TABS = [
  ['info', '基本信息'],
  ['versions', '版本'],
] as const satisfies readonly (readonly [InspectorTab, string])[]

/** The panel beside the shown file: what it is, and its versions. */
export function PreviewSidebar(props: PreviewSidebarProps) {
  const { open, kind, element, activeTab, versionControls, onTabChange, onStatus } = props
  const isTabHidden = activeTab === 'relations' && !RELATION_INSPECTOR_TAB_VISIBLE
  useLayoutEffect(() => {
    if (isTabHidden) onTabChange('info')
  }, [isTabHidden, onTabChange])
  return (
    <aside
      className={joinClasses('preview-sidebar', open && 'preview-sidebar-open')}
      aria-label={t('素材详情')}
      inert={!open}
    >
      <header>
        <div role="tablist" aria-label={t('预览信息')}>
          {TABS.map(([tab, label]) => (
            <button
              key={tab}
              type="button"
              role="tab"
              aria-selected={tab === activeTab}
              onClick={() => onTabChange(tab)}
            >
              {t(label)}
            </button>
          ))}
        </div>
      </header>
      {activeTab === 'versions' ? (
        open && (
          <AssetVersionPanel key={element.id} element={element} {...versionControls} onStatus={onStatus} />
        )
      ) : activeTab === 'relations' && !isTabHidden ? (
        <AssetRelationPanel {...props} />
      ) : (
        <FileInformation key={`${kind} ${element.id}`} {...props} />
      )}
    </aside>
  )
}

function FileInformation(props: PreviewSidebarProps) {
  const { open, kind, projectId, element, pictureSrc, onStatus } = props
  const [copiedText, copyText] = useCopiedText(onStatus)
  return (
    <div className="preview-information">
      <FileCard {...props} />
      <FileProperties {...props} copiedText={copiedText} copyText={copyText} />
      {kind === 'image' && open && (
        <FilePalette pictureSrc={pictureSrc} copiedText={copiedText} copyText={copyText} />
      )}
      <FileNote projectId={projectId} assetId={element.asset.id} onStatus={onStatus} />
    </div>
  )
}

function FileCard({ kind, element, pictureSrc }: PreviewSidebarProps) {
  const name = getCanvasAssetName(element)
  const extension = pathExtension(name).slice(1).toUpperCase()
  /** Empty, as the address of a file without a picture, until one has failed. */
  const [damagedSrc, setDamagedSrc] = useState('')
  const hasPicture = kind === 'image' && pictureSrc !== damagedSrc && !isVideoSource(pictureSrc)
  return (
    <section className="preview-file">
      {hasPicture ? (
        <img src={loadableAddress(pictureSrc)} alt="" onError={() => setDamagedSrc(pictureSrc)} />
      ) : (
        <i aria-hidden="true">{extension || 'FILE'}</i>
      )}
      <div>
        <h2 className="cut-text" title={name}>
          {name}
        </h2>
        {extension && <span className="preview-badge">{extension}</span>}
      </div>
    </section>
  )
}
