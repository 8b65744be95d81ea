/*
 * Tests `SessionScreen` in a real browser page against a fake bridge that plays the main process.
 * The first test drives the "Next step" button through a refusal, a failure and accepted requests.
 * The second checks that the report of an ended session is shown in full and that a file link in
 * it asks the main process to open that file.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import { FILES_IPC } from '../../../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { SessionScreen } from './session-screen.tsx'

it('asks for the next prompt of a session, and says why none is written', async () => {
  const main = installFakeBridge()
  const { background } = IPC_DOMAIN
  // The two one-time answers below are used up first, in order: a refusal, then an error. Calls
  // after those get this `ok: true`.
  const suggest = vi.fn((_ask: string, _sessionId: string) => ({ ok: true }))
  suggest.mockReturnValueOnce({ ok: false }).mockImplementationOnce(() => {
    throw new Error('This session has ended.')
  })
  main.answer(background, 'jarn:suggestPrompt', suggest)
  const onToast = vi.fn()
  const screen = (updatedAt: number) => (
    <SessionScreen session={sampleSession({ updatedAt })} label="shop" onBack={() => {}} onToast={onToast} />
  )
  const { rerender } = await render(screen(1))
  const button = page.getByRole('button', { name: 'Next step' })

  await button.click()
  await soon(() => onToast.mock.calls).toEqual([['Sign in to use Next step']])
  await button.click()
  await soon(() => onToast.mock.lastCall).toEqual(['Could not write the next step right now'])
  // The third request is accepted, so the button stays busy for as long as `updatedAt` is 1. The
  // click after it must therefore send nothing.
  await button.click()
  await button.click()
  // A new `updatedAt` means that the session has moved on, which frees the button for the last
  // click.
  await rerender(screen(2))
  await button.click()
  // Five clicks make four calls, because the fourth click fell in the busy time.
  await soon(() => suggest.mock.calls).toHaveLength(4)
  expect(suggest).toHaveBeenLastCalledWith(
    'Write the next prompt for my Claude Code session in shop',
    'session-1',
  )
  // Only the refusal and the error raise a toast; accepted requests stay silent.
  expect(onToast).toHaveBeenCalledTimes(2)
})

it('shows the whole report of a session that has ended, and opens the files that it names', async () => {
  const main = installFakeBridge()
  const open = vi.fn((_path: string) => ({ ok: true as const }))
  main.answer(IPC_DOMAIN.background, FILES_IPC.openResult, open)
  // The repeated sentence alone is 420 characters, well past the 140 at which `plainSummary` cuts
  // by default. Seeing the last bullet shows that the screen does not use the shortened line.
  const doneSummary = `The totals are right again.\n\n${'Tax was added twice. '.repeat(20)}\n- See [totals.csv](/Users/ada/totals.csv)\n- Nothing is left to do`
  const session = sampleSession({ state: 'done', doneSummary })
  await render(<SessionScreen session={session} label="shop" onBack={() => {}} onToast={() => {}} />)
  await expect.element(page.getByText('Nothing is left to do')).toBeVisible()
  await page.getByRole('button', { name: /^Open totals\.csv/ }).click()
  expect(open.mock.calls).toEqual([['/Users/ada/totals.csv']])
})
