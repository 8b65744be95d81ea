/*
 * Shows a character in an iframe and waits for it to post one still. The first message that comes
 * from this frame and parses for this art is drawn onto a square canvas, cached per document by
 * art, and put on the iframe as `data-glass-picture`. A later preview of the same art starts with
 * the cached picture and doesn't listen.
 */
import { useEffect, useRef, useState } from 'react'
import type { CharacterArt } from '../../shared/character/catalog.ts'
import { type CharacterSnap, parseSnapMessage } from '../shared/character/stills.ts'
import { perDocument } from '../ui/kit/kernel/per-document.ts'

const PICTURE_EDGE = 256

/** The pictures that the sweep paints in place of the frames, by art. */
const pictures = perDocument(() => new Map<CharacterArt, string>())

/** Puts the still back to where the character stands in its frame. */
async function pictureOf({ url, box }: CharacterSnap): Promise<string> {
  const image = Object.assign(new Image(), { src: url })
  await image.decode()
  const canvas = Object.assign(document.createElement('canvas'), {
    width: PICTURE_EDGE,
    height: PICTURE_EDGE,
  })
  // `box` holds shares of the frame's edge: with a size and a centre of 0.5, the edge is 128 and
  // the still starts at 64.
  const edge = box.size * PICTURE_EDGE
  const [x, y] = [box.cx * PICTURE_EDGE - edge / 2, box.cy * PICTURE_EDGE - edge / 2]
  canvas.getContext('2d')?.drawImage(image, x, y, edge, edge)
  return canvas.toDataURL()
}

/** The moving character in a square frame. */
export function Preview({ art, title, className }: { art: CharacterArt; title: string; className?: string }) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [picture, setPicture] = useState(() => pictures().get(art))

  useEffect(() => {
    if (pictures().has(art)) return
    const listening = new AbortController()
    async function receive({ source, data }: MessageEvent): Promise<void> {
      // Several previews can share the window, so the sender must be this frame.
      const still = source === frame.current?.contentWindow && parseSnapMessage(data, art)
      if (!still) return
      // Stops before the decode, so that a second still can't start another run.
      listening.abort()
      const taken = await pictureOf(still)
      pictures().set(art, taken)
      setPicture(taken)
    }
    addEventListener('message', (event) => void receive(event).catch(() => {}), { signal: listening.signal })
    return () => listening.abort()
  }, [art])

  return (
    <iframe
      ref={frame}
      className={className}
      title={title}
      tabIndex={-1}
      data-glass-picture={picture}
      src={`./frames/preview.html?src=${art}&snap=1`}
    />
  )
}
