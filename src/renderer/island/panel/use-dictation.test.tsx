/*
 * Drives dictation through the rendered island, with the main process played by the test. Each
 * case begins with dictateAfter, which types, starts the microphone and returns helpers to send
 * updates and to read how the dictation was ended. The cases then cover sending, typing over the
 * words, losing the field and hearing nothing.
 */
import { expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import type { DictationRelay } from '../../../shared/ipc/dictation.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { button, showIsland } from '../show-island.testing.tsx'

const { voice } = IPC_DOMAIN
const field = page.getByRole('textbox', { name: 'Ask Jarn' })

async function dictateAfter(typed: string) {
  const main = await showIsland({})
  main.answer(voice, 'jarn:dictation:start', () => {})
  main.answer(voice, 'jarn:dictation:end', () => {})
  await field.fill(typed)
  // The double click is on purpose: its second click must not end the dictation that the first has
  // begun.
  await button('Click to talk').dblClick()
  const starts = () => main.calls(voice, 'jarn:dictation:start').flat()
  await soon(() => starts().length).toBe(1)
  const [scope] = starts()
  return {
    ...main,
    // Gives how each dictation was ended, or false where the scope is not the one that was
    // started.
    ends: () => main.calls(voice, 'jarn:dictation:end').map(([ended, end]) => ended === scope && end),
    hear: (phase: DictationRelay['phase'], text = '') =>
      main.emit(voice, 'dictation:update', { captureId: 'capture', scope: scope!, phase, text }),
  }
}

// The text before becomes "Tell Ada " with one space. Each update carries all words so far, so the
// final text replaces the partial one and is not added to it.
it('writes the words behind what was typed, and sends them at the second press', async () => {
  const main = await dictateAfter('Tell Ada')
  await expect.element(field).toHaveAttribute('placeholder', 'Ask Jarn…')
  main.hear('start')
  await expect.element(field).toHaveAttribute('placeholder', 'Listening…')
  main.hear('partial', 'that lunch')
  await expect.element(field).toHaveValue('Tell Ada that lunch')
  await button('Send what you said').click()
  // The press alone sends nothing; the ask waits for the final words.
  expect(main.asks()).toEqual([])
  main.hear('final', 'that lunch is ready')
  await soon(main.asks).toEqual(['Tell Ada that lunch is ready'])
  expect(main.ends()).toEqual(['send'])
})

// Filling the field drops the dictation, so the final words that follow match no scope and are
// ignored.
it('stops listening when the user changes the words, and leaves the sending to them', async () => {
  const main = await dictateAfter('')
  main.hear('partial', 'open knots')
  await field.fill('open Notes')
  main.hear('final', 'open knots now')
  await expect.element(button('Click to talk')).toHaveAttribute('aria-pressed', 'false')
  await expect.element(field).toHaveValue('open Notes')
  expect(main.ends()).toEqual(['drop'])
  await userEvent.keyboard('{Enter}')
  await soon(main.asks).toEqual(['open Notes'])
})

it('stops listening when the ask field goes, and keeps the words', async () => {
  const main = await dictateAfter('')
  main.hear('partial', 'open')
  // A question takes the place of the ask field, whose unmounting ends the dictation with
  // "review". The final words then go to the draft and not to the service.
  main.update({ question: 'Which one?' })
  await soon(main.ends).toEqual(['review'])
  main.hear('final', 'open Notes')
  main.update({ question: '' })
  await expect.element(field).toHaveValue('open Notes')
  expect(main.asks()).toEqual([])
})

// No partial words came, so the field was never rewritten; the text of the cancel becomes the
// notice.
it('keeps what was typed, and says why nothing was heard', async () => {
  const main = await dictateAfter('Tell Ada')
  main.hear('start')
  await button('Send what you said').click()
  main.hear('cancel', "Didn't catch that. Try again")
  await expect.element(page.getByText("Didn't catch that. Try again")).toBeVisible()
  await expect.element(field).toHaveValue('Tell Ada')
  await expect.element(button('Click to talk')).toBeVisible()
  expect(main.asks()).toEqual([])
})
