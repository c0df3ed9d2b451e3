import { useRef, useState } from 'react'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { isUnplayable } from '../../canvascore/media/askLater'
import { refuseHugeFilm } from '../../canvascore/media/loadVideoFrame'
import { findSound } from '../../canvascore/previews/findSound'
import { GlassSurface } from '../../shell/kit/GlassSurface'
import { joinClasses } from '../../shell/kit/joinClasses'
import { MediaToolbar } from '../toolbar/MediaToolbar'
import { togglePlayback, useMediaElement } from '../toolbar/mediaPlayback'
import { ContentFrame } from './ContentFrame'
import type { ContentRendererProps } from './ContentRendererProps'

/** A film, with its controls floating over the picture. */
export function VideoRenderer(props: ContentRendererProps) {
  const { src, name, isShown } = props
  const frame = useRef<HTMLDivElement>(null)
  const video = useRef<HTMLVideoElement>(null)
  const [ratio, setRatio] = useState<number>()
  useMediaElement(video, src)
  return (
    <>
      <ContentFrame
        frame={frame}
        ratio={ratio}
        className={joinClasses('preview-fading', isShown && 'is-shown')}
      >
        {/* biome-ignore lint/a11y/useMediaCaption: people's own films. */}
        <video
          ref={video}
          className="preview-picture"
          src={loadableAddress(src)}
          aria-label={name}
          preload="metadata"
          playsInline
          onPointerDown={(event) => event.stopPropagation()}
          onClick={togglePlayback}
          onResize={({ currentTarget }) => {
            if (refuseHugeFilm(currentTarget)) props.onError()
          }}
          onLoadedMetadata={({ currentTarget: { videoWidth: width, videoHeight: height } }) => {
            if (!width || !height) return
            setRatio(width / height)
            props.onSize({ width, height }, src)
          }}
          onLoadedData={async ({ currentTarget: { videoWidth } }) => {
            // A film whose pictures can't be decoded still has its sound.
            if (videoWidth) props.onReady()
            else if (!(await findSound(src)) && video.current) props.onError()
          }}
          onError={({ currentTarget }) => props.onError(!isUnplayable(currentTarget.error))}
        />
      </ContentFrame>
      {isShown && (
        <GlassSurface
          shape="capsule"
          className="preview-transport"
          onPointerDown={(event) => event.stopPropagation()}
        >
          <MediaToolbar kind="video" />
        </GlassSurface>
      )}
    </>
  )
}
