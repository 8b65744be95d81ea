import { sweepPage } from '../../../../src/renderer/onboarding/sweep/sweep-page.ts'
import type { ControlSample } from './control-sample.ts'

const RUNS = 5

/** A page as full as a step of the setup. */
const Page = () => (
  <div id="swept" style={{ height: 540, padding: 24 }}>
    <h1>Let Jarn help</h1>
    {['Microphone', 'Screen Recording', 'Accessibility', 'Input Monitoring'].map((name) => (
      <p key={name}>
        <b>{name}</b> Jarn sees and clicks only when you ask for something.{' '}
        <button type="button">Allow</button>
      </p>
    ))}
  </div>
)

/** Sweeps the page several times, and notes the shortest time for which the window stood still. */
async function sweep() {
  const page = document.querySelector<HTMLElement>('#swept')!
  const start = document.startViewTransition.bind(document)
  const times: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const { promise, resolve } = Promise.withResolvers<void>()
    document.startViewTransition = (update) => {
      const from = performance.now()
      const transition = start(update)
      void transition.ready.then(() => {
        times.push(performance.now() - from)
        resolve()
      }, resolve)
      return transition
    }
    const change = () => {
      page.style.background = `light-dark(hsl(${run * 60} 60% 90%), hsl(${run * 60} 40% 20%))`
    }
    sweepPage({ at: { x: 380, y: 540 }, from: 'bottom', work: Promise.resolve(), snap: 1, change })
    await promise
  }
  // Any input ends the last sweep, so that the sample stands still.
  window.dispatchEvent(new PointerEvent('pointerdown'))
  page.dataset.fastestMs = String(Math.min(...times))
}

export const SWEEP_SAMPLES: Record<string, ControlSample> = {
  'control page sweep': { content: <Page />, play: sweep },
}
