import { useEffect } from 'react'
import { nameOfKeyPress } from '../../contracts/wire/keyNames'
import { useKeyLayer } from '../shell/kit/keyLayers'
import { redo, undo } from './editorHistory'
import { editorStore } from './editorStore'
import { pressCompare, releaseCompare } from './look/compareOperations'
import { requestClose } from './saving/closeEditor'
import { requestSave } from './saving/saveEdit'

const keys: Readonly<Record<string, () => void>> = {
  escape: requestClose,
  'mod+s': requestSave,
  'mod+z': undo,
  'mod+shift+z': redo,
  'mod+y': redo,
  'mod+,': () => editorStore.setState({ isSettingsOpen: true }),
}

/** An open dialog keeps the keys. */
export function useEditorKeys(): void {
  useKeyLayer(true, {
    last(event) {
      if (event.key === '\\' && !event.repeat) pressCompare()
      const run = keys[nameOfKeyPress(event).replace(/^(shift\+)?(?:ctrl|meta)\+/, 'mod+$1')]
      if (!run) return
      event.preventDefault()
      run()
    },
  })
  useEffect(() => {
    const release = (event: KeyboardEvent) => {
      if (event.key === '\\') releaseCompare()
    }
    window.addEventListener('keyup', release)
    window.addEventListener('blur', releaseCompare)
    return () => {
      window.removeEventListener('keyup', release)
      window.removeEventListener('blur', releaseCompare)
    }
  }, [])
}
