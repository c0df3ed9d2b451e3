import { useEffect, useState } from 'react'
import { Delete02, Layers, Pencil, Plus } from '../../shell/kit/icons'
import { MenuRow } from '../../shell/kit/MenuRow'
import { ToolButton } from '../../shell/kit/ToolButton'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { DeleteViewDialog, ViewNameDialog } from '../dialogs/SavedViewDialogs'
import {
  applyView,
  readSavedViews,
  renameView,
  type SavedCanvasView,
  saveCurrentView,
} from '../dialogs/savedViews'
import { workspaceStore } from '../workspaceStore'
import { WorkspaceMenu } from './WorkspaceMenus'

type Question =
  { readonly kind: 'save' } | { readonly kind: 'edit' | 'delete'; readonly view: SavedCanvasView }

/** The boards that have been kept under a name. */
export function ViewsMenu({ onStatus }: Pick<AssetCanvasRuntime, 'onStatus'>) {
  const views = useStore(workspaceStore, (state) => state.savedViews)
  const projectId = useStore(workspaceStore, (state) => state.projectId)
  useEffect(() => workspaceStore.setState({ savedViews: readSavedViews(projectId) }), [projectId])
  const [question, setQuestion] = useState<Question | null>(null)
  const ask = (question: Question) => {
    workspaceStore.setState({ openMenu: null })
    setQuestion(question)
  }
  const close = () => setQuestion(null)
  return (
    <>
      <WorkspaceMenu name="views" icon={Layers} label={t('视图')}>
        <h3>{t('已保存视图')}</h3>
        {views.length === 0 && <p className="workspace-menu-note">{t('暂无视图')}</p>}
        {views.map((view) => (
          <div key={view.id} className="views-menu-row">
            <MenuRow onClick={() => applyView(view, onStatus)}>{view.name}</MenuRow>
            <ToolButton
              size="sm"
              icon={Pencil}
              aria-label={t('编辑视图 {0}', view.name)}
              onClick={() => ask({ kind: 'edit', view })}
            />
            <ToolButton
              size="sm"
              icon={Delete02}
              aria-label={t('删除视图 {0}', view.name)}
              onClick={() => ask({ kind: 'delete', view })}
            />
          </div>
        ))}
        <hr />
        <MenuRow icon={Plus} onClick={() => ask({ kind: 'save' })}>
          {t('保存为视图')}
        </MenuRow>
      </WorkspaceMenu>
      <ViewNameDialog
        open={question?.kind === 'save'}
        title={t('保存视图')}
        placeholder={t('输入一个便于识别的名称')}
        onSubmit={(name) => saveCurrentView(name, onStatus)}
        onClose={close}
      />
      <ViewNameDialog
        open={question?.kind === 'edit'}
        title={t('编辑视图名称')}
        name={question?.kind === 'edit' ? question.view.name : undefined}
        onSubmit={(name) => question?.kind === 'edit' && renameView(question.view, name, onStatus)}
        onClose={close}
      />
      <DeleteViewDialog
        view={question?.kind === 'delete' ? question.view : null}
        onStatus={onStatus}
        onClose={close}
      />
    </>
  )
}
