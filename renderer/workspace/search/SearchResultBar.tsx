import { GlassSurface } from '../../shell/kit/GlassSurface'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { workspaceStore } from '../workspaceStore'
import '../boardBar.css'
import { locateNextSearchMatch, useSearchMatches } from './searchMatches'

/** Says how many pictures the search has found, and leads to them. */
export function SearchResultBar() {
  const isSearching = useStore(workspaceStore, ({ structureQuery }) => structureQuery.trim() !== '')
  const count = useSearchMatches().length
  if (!isSearching) return null
  return (
    <GlassSurface className="board-bar" shape="capsule" role="status">
      <span className="even-figures">
        {t('找到')} {count} {t('个素材')}
      </span>
      {count > 0 && (
        <button type="button" className="board-bar-locate" onClick={locateNextSearchMatch}>
          {t('定位下一个')}
        </button>
      )}
    </GlassSurface>
  )
}
