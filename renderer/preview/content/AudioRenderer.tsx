import { useRef } from 'react'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { isUnplayable } from '../../canvascore/media/askLater'
import { Music2, Pause } from '../../shell/kit/icons'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { previewStore } from '../previewStore'
import { togglePlayback, useMediaElement } from '../toolbar/mediaPlayback'
import { RuntimeFrame } from '../view/RuntimeFrame'
import type { ContentRendererProps } from './ContentRendererProps'

/** A sound: one large button. Its other controls are in the footer. */
export function AudioRenderer({ src, name, isShown, onReady, onError }: ContentRendererProps) {
  const audio = useRef<HTMLAudioElement>(null)
  const isPlaying = useStore(previewStore, (state) => state.isPlaying)
  useMediaElement(audio, src)
  const Icon = isPlaying ? Pause : Music2
  return (
    <RuntimeFrame visible={isShown}>
      {/* biome-ignore lint/a11y/useMediaCaption: people's own sounds. */}
      <audio
        ref={audio}
        src={loadableAddress(src)}
        aria-label={name}
        preload="metadata"
        onLoadedMetadata={onReady}
        onError={({ currentTarget }) => onError(!isUnplayable(currentTarget.error))}
      />
      <button
        type="button"
        className="preview-sound"
        aria-label={t(isPlaying ? '暂停音频' : '播放音频')}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={togglePlayback}
      >
        <Icon size={56} strokeWidth={1.25} aria-hidden="true" />
      </button>
    </RuntimeFrame>
  )
}
