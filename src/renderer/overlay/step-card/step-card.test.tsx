/*
 * Renders the step card and checks its heading and buttons for the first, the last and an
 * open-ended step, and that it lets go of the mouse when it disappears.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { StepCard } from './step-card.tsx'

const { overlay } = IPC_DOMAIN
const CARD = { step: 1, text: 'Saves the note.', ring: false, canBack: true } as const

// CARD allows going back, yet step 1 shows no Back. The last row takes canBack away, so step 4 has
// none either.
it.each([
  [{ step: 1, total: 3 }, 'Step 1 of 3', ['Next']],
  [{ step: 3, total: 3 }, 'Step 3 of 3', ['Back', 'Done']],
  [{ step: 4, canBack: undefined }, 'Step 4', ['Next']],
])('shows %o as "%s" with the buttons %o', async (fields, eyebrow, buttons) => {
  await render(<StepCard card={{ ...CARD, ...fields }} />)
  const texts = (selector: string) => [...document.querySelectorAll(selector)].map((each) => each.textContent)
  expect(texts('.jarn-step-eyebrow')).toEqual([eyebrow])
  expect(texts('.jarn-step-actions button')).toEqual(buttons)
})

it('gives the mouse back when the card goes while the pointer is on a button', async () => {
  const main = installFakeBridge()
  // The argument of the latest call, which is the state last asked for.
  const taken = () => main.calls(overlay, 'jarn:overlay:setInteractive').flat().at(-1)
  const page = await render(<StepCard card={CARD} />)
  await page.getByRole('button', { name: 'Next' }).hover()
  await soon(taken).toBe(true)
  await page.unmount()
  await soon(taken).toBe(false)
})
