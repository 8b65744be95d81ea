// Shows one sample of the pages' controls, in a frame that is as high as the sample asks for.
import './controls.css'
import { createRoot } from 'react-dom/client'
import { CONTROLS } from './samples/controls/controls.ts'

const query = new URLSearchParams(location.search)
const { content, height, play } = CONTROLS[query.get('sample') ?? '']!

document.documentElement.dataset.theme = query.get('theme') ?? 'dark'
createRoot(document.getElementById('root')!).render(<main>{content}</main>)

/** Waits for what a press or a script has started: the animations are off, but popups are placed frame by frame. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 400))

const setFrameHeight = (pixels: number) => window.frameElement?.setAttribute('height', String(pixels))

async function show(): Promise<void> {
  while (!document.querySelector('main')?.hasChildNodes()) await new Promise(requestAnimationFrame)
  if (height) setFrameHeight(height)
  await document.fonts.ready
  await play?.()
  if (!height) setFrameHeight(document.documentElement.scrollHeight)
  await settle()
  document.documentElement.dataset.ready = 'true'
}

void show()
