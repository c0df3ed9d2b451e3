import { createStore, useStore } from '../../shell/store/createStore'

/** In edit mode, elements can be moved by hand, connected, and relations be chosen and removed. */
const editMode = createStore({ isEditing: false })

export function isEditing(): boolean {
  return editMode.getState().isEditing
}

export function useEditMode(): boolean {
  return useStore(editMode, isEditing)
}

export function toggleEditMode(): void {
  editMode.setState(({ isEditing }) => ({ isEditing: !isEditing }))
}
