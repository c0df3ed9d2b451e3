import { useEffect, useState } from 'react'
import { readDroppedFiles } from '../../canvascore/importing/readDroppedFiles'
import { Upload } from '../../shell/kit/icons'
import { isEditable } from '../../shell/kit/isEditable'
import { useLatest } from '../../shell/kit/useLatest'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import './DropZone.css'
import { getClipboardImageFiles } from './getClipboardImageFiles'

/** Takes files that are dropped or pasted anywhere in the window. */
export function DropZone({ host }: { readonly host: FileManagerViewProps }) {
  const [isActive, setActive] = useState(false)
  const latest = useLatest(host)
  useEffect(() => {
    /** Elements that the drag has entered and not left yet. */
    let depth = 0
    const end = () => {
      depth = 0
      setActive(false)
    }
    const enter = (event: DragEvent) => {
      if (!holdsFiles(event)) return
      event.preventDefault()
      depth += 1
      setActive(true)
    }
    const stay = (event: DragEvent) => {
      if (!holdsFiles(event)) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy'
    }
    const leave = (event: DragEvent) => {
      depth = Math.max(0, depth - 1)
      if (depth === 0 || !event.relatedTarget) end()
    }
    const drop = async (event: DragEvent) => {
      end()
      if (!holdsFiles(event) || !event.dataTransfer) return
      event.preventDefault()
      const { onImportFiles, onStatus } = latest.current
      try {
        onImportFiles(await readDroppedFiles(event.dataTransfer))
      } catch {
        onStatus(t('文件读取失败，请重试'), 'error')
      }
    }
    const paste = (event: ClipboardEvent) => {
      if (event.defaultPrevented || isEditable(event.target)) return
      const files = getClipboardImageFiles(event.clipboardData)
      if (files.length === 0) return
      event.preventDefault()
      latest.current.onImportFiles(files)
    }
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('dragenter', enter, { signal })
    window.addEventListener('dragover', stay, { signal })
    window.addEventListener('dragleave', leave, { signal })
    window.addEventListener('drop', drop, { signal })
    window.addEventListener('dragend', end, { signal })
    window.addEventListener('blur', end, { signal })
    document.addEventListener('visibilitychange', end, { signal })
    window.addEventListener('paste', paste, { signal })
    return () => listening.abort()
  }, [latest])
  return (
    isActive && (
      <div className="drop-zone">
        <div>
          <Upload size={28} aria-hidden="true" />
          <h2>{t('松开以导入文件')}</h2>
          <p>{t('隐藏文件和不支持的格式会自动忽略')}</p>
        </div>
      </div>
    )
  )
}

function holdsFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes('Files') ?? false
}
