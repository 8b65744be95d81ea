/*
 * Draws the island sample that the query names, with a played main process behind it. The answers
 * to the page's requests are registered before the island is rendered. Once the island is shown,
 * `play` emits the sample's events, clicks through its selectors, waits for rich content to fit
 * and sets `data-ready` as the sign that the sample has settled. The window sizes that the island
 * asks for become the height of the surrounding iframe.
 */
import '../../src/renderer/island/island.css'
import { Island } from '../../src/renderer/island/island.tsx'
import { CUTOUT, NO_CUTOUT, playMainProcess } from '../../src/renderer/island/main-process.testing.ts'
import { createQuietRoot } from '../../src/renderer/shared/quiet-root.ts'
import { IPC_DOMAIN } from '../../src/shared/ipc/ipc.ts'
import { SAMPLES } from './samples/samples.ts'

const query = new URLSearchParams(location.search)
const sample = SAMPLES[query.get('sample') ?? '']!

document.documentElement.dataset.theme = query.get('theme') ?? 'dark'

const WITH_CUTOUT = sample.rich ? { ...CUTOUT, fit: { narrow: true, maxPageH: 400 } } : CUTOUT
// An own property hides the inherited getter, so code in this frame reads 5000 whatever the real
// screen has.
if (sample.rich) Object.defineProperty(screen, 'height', { value: 5000 })

const main = playMainProcess({
  state: sample.state,
  signedIn: sample.signedIn,
  safeArea: query.get('cutout') === 'true' ? WITH_CUTOUT : NO_CUTOUT,
  onWindowSize: ({ height }) => window.frameElement?.setAttribute('height', String(height)),
  onShown: () => void play(),
})
// For the speed figures, which push lists of their own.
Object.assign(window, { main })
const { background, island, loop } = IPC_DOMAIN
const APP_ICON =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="#fff" d="M0 0h8v8H0z"/><path fill="#fc3" d="M0 0h8v2.5H0z"/></svg>'
main.answer(loop, 'jarn:appIcon', () => `data:image/svg+xml,${encodeURIComponent(APP_ICON)}`)
main.answer(background, 'jarn:backgroundTasks:list', () => sample.tasks ?? [])
main.answer(background, 'jarn:crew:list', () => sample.crews ?? [])
main.answer(background, 'jarn:crew:control', () => ({ ok: true, diff: sample.diff }))
main.answer(background, 'jarn:backgroundProjects:list', () => [
  { projectPath: '/Users/ada/code/storefront', projectName: 'storefront' },
])
main.answer(background, 'jarn:getAgentSessions', () => sample.sessions ?? [])
main.answer(background, 'jarn:backgroundTasks:control', () => ({ text: sample.diff }))

async function find(selector: string): Promise<HTMLElement> {
  // There is no time limit: if the selector never matches, `data-ready` is never set.
  while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve, 10))
  return document.querySelector(selector)!
}

/** The card reports a new height one frame after its content has grown. */
async function untilCardFits(): Promise<void> {
  const body = await find('[data-scroller]')
  await document.fonts.ready
  // Up to two pixels of overflow count as fitting: with 400 visible, 402 passes and 403 waits on.
  while (body.scrollHeight > body.clientHeight + 2) await new Promise((resolve) => setTimeout(resolve, 10))
}

async function play(): Promise<void> {
  sample.events?.(main)
  // At rest the panel shows no tabs.
  if (sample.clicks?.[0]?.startsWith('[data-tour')) main.emit(island, 'island:expand')
  // One after the other, since a click may bring up the element that the next selector needs.
  for (const selector of sample.clicks ?? []) (await find(selector)).click()
  if (sample.rich) await find(sample.rich.waitFor).then(untilCardFits)
  document.documentElement.dataset.ready = 'true'
}

createQuietRoot(document.getElementById('root')!).render(<Island pages={sample.pages} />)
