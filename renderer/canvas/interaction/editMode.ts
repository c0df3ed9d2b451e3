import { createStore, useStore } from '../../shell/store/createStore'

/**
 * In edit mode, elements can be moved by hand, connected, and relations be chosen and removed. Nobody is offered the
 * control that leads there: people look at the board, and its layouts put the elements in their places.
 */
export const EDIT_MODE_TOGGLE_VISIBLE: boolean = false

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
