import { useEffect, useState } from 'react'
import { getGlassEngine } from '../../ui/glass/engine/engine.ts'
import type { BackdropImage } from '../../ui/glass/surfaces/backdrop-image.ts'

/** The island has come to rest by then. */
const SECOND_PICTURE_MS = 360
const AFTER_RESIZE_MS = 140

async function takeBackdrop(): Promise<BackdropImage | undefined> {
  const backdrop = await window.jarnIsland.captureBackdrop()
  if (!backdrop) return
  const { dataUrl, ...box } = backdrop
  const image = new Image()
  image.src = dataUrl
  await image.decode()
  return { image, ...box }
}

/** The screen behind the island, for as long as the caller is shown. Null where no glass can be drawn. */
export function useBackdrop(): BackdropImage | null {
  const [backdrop, setBackdrop] = useState<BackdropImage | null>(null)

  useEffect(() => {
    if (!getGlassEngine()) return
    let isShown = true
    let afterResize: ReturnType<typeof setTimeout> | undefined
    const take = () =>
      void takeBackdrop().then(
        (next) => {
          if (isShown && next) setBackdrop(next)
        },
        // Without a picture the chips keep their plain look.
        () => {},
      )
    const onResize = () => {
      clearTimeout(afterResize)
      afterResize = setTimeout(take, AFTER_RESIZE_MS)
    }
    take()
    const second = setTimeout(take, SECOND_PICTURE_MS)
    addEventListener('resize', onResize)
    return () => {
      isShown = false
      clearTimeout(second)
      clearTimeout(afterResize)
      removeEventListener('resize', onResize)
    }
  }, [])

  return backdrop
}
