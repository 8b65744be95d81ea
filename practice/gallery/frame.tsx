import '../../src/renderer/island/island.css'
import { createRoot } from 'react-dom/client'
import { Island } from '../../src/renderer/island/island.tsx'
import { CUTOUT, NO_CUTOUT, playMainProcess } from '../../src/renderer/island/main-process.testing.ts'
import { SAMPLES } from './samples/samples.ts'

const query = new URLSearchParams(location.search)
const sample = SAMPLES[query.get('sample') ?? '']!

document.documentElement.dataset.theme = query.get('theme') ?? 'dark'

const main = playMainProcess({
  state: sample.state,
  signedIn: sample.signedIn,
  safeArea: query.get('cutout') === 'true' ? CUTOUT : NO_CUTOUT,
  onWindowHeight: (height) => window.frameElement?.setAttribute('height', String(height)),
  onShown: () => void play(),
})
const { jarnIsland = {}, ...objects } = sample.bridge ?? {}
Object.assign(window.jarnIsland, jarnIsland)
Object.assign(window, objects)

async function play(): Promise<void> {
  sample.events?.(main)
  for (const selector of sample.clicks ?? []) {
    while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve, 10))
    document.querySelector<HTMLElement>(selector)!.click()
  }
  document.documentElement.dataset.ready = 'true'
}

createRoot(document.getElementById('root')!).render(<Island pages={sample.pages} />)
