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
  main.answer(voice, 'jarn:dictation:toggle', () => {})
  const toggles = () => main.calls(voice, 'jarn:dictation:toggle').flat()
  await field.fill(typed)
  await button('Click to talk').click()
  await soon(() => toggles().length).toBe(1)
  const [scope] = toggles()
  return {
    ...main,
    toggles,
    hear: (phase: DictationRelay['phase'], text = '') =>
      main.emit(voice, 'dictation:update', { captureId: 'capture', scope: scope!, phase, text }),
  }
}

it('writes the words behind what was typed, and sends them at the second press', async () => {
  const main = await dictateAfter('Tell Ada')
  main.hear('start')
  main.hear('partial', 'that lunch')
  await expect.element(field).toHaveValue('Tell Ada that lunch')
  await button('Send what you said').click()
  expect(main.asks()).toEqual([])
  main.hear('final', 'that lunch is ready')
  await soon(main.asks).toEqual(['Tell Ada that lunch is ready'])
  expect(main.toggles()).toHaveLength(2)
})

it('stops listening when the user changes the words, and leaves the sending to them', async () => {
  const main = await dictateAfter('')
  main.hear('partial', 'open knots')
  await field.fill('open Notes')
  main.hear('final', 'open knots now')
  await expect.element(button('Click to talk')).toHaveAttribute('aria-pressed', 'false')
  await expect.element(field).toHaveValue('open Notes')
  expect(main.toggles()).toHaveLength(2)
  await userEvent.keyboard('{Enter}')
  await soon(main.asks).toEqual(['open Notes'])
})

it('stops listening when the ask field goes, and keeps the words', async () => {
  const main = await dictateAfter('')
  main.hear('partial', 'open Notes')
  main.update({ question: 'Which one?' })
  await soon(() => main.toggles().length).toBe(2)
  main.update({ question: '' })
  await expect.element(field).toHaveValue('open Notes')
})

it('says why nothing was heard, and closes a microphone that opened too late', async () => {
  const main = await dictateAfter('')
  main.hear('cancel', 'Microphone unavailable.')
  await expect.element(page.getByText('Microphone unavailable.')).toBeVisible()
  main.hear('start')
  await soon(() => main.toggles().length).toBe(2)
})
