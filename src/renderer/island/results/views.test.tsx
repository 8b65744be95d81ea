/*
 * Renders the file list and the changes badge in a browser, with the bridges on window replaced by
 * stubs, and checks what they show when a call fails.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { FileHits } from './file-hits.tsx'
import { ProjectChanges } from './project-changes.tsx'

// Fake timers and stubbed globals outlive a test, so they are undone here even when a test fails.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('shows why a file did not open, until the next press', async () => {
  const revealFile = vi.fn().mockResolvedValue({ ok: true })
  // Opening fails with a reason and revealing succeeds, so the second press shows that the old
  // message is cleared.
  vi.stubGlobal('jarn', { revealFile, openResultArtifact: async () => ({ ok: false, error: 'It is gone.' }) })
  await render(<FileHits files={[{ name: 'a.pdf', path: '/tmp/a.pdf' }]} />)
  await page.getByRole('button', { name: /^Open a\.pdf/ }).click()
  await expect.element(page.getByText('It is gone.')).toBeVisible()
  await page.getByRole('button', { name: 'Show a.pdf in Finder' }).click()
  await expect.element(page.getByText('It is gone.')).not.toBeInTheDocument()
  expect(revealFile.mock.calls).toEqual([['/tmp/a.pdf']])
})

it("asks for a session's changed files again until an ask fails, and then hides the badge", async () => {
  // Only these two functions are faked, so the rest of the browser's clock keeps running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const getProjectChanges = vi
    .fn()
    .mockResolvedValueOnce({ files: 1, additions: 3, deletions: 0, binaryFiles: 0 })
    .mockRejectedValue(new Error('No session.'))
  vi.stubGlobal('jarnIsland', { getProjectChanges })
  const { container } = await render(<ProjectChanges sessionId="one" />)
  expect(container.querySelector('span')?.title).toBe('1 tracked file changed · +3 −0')
  // A minute has room for twelve polls of five seconds, yet the second ask fails and no third may
  // follow.
  await vi.advanceTimersByTimeAsync(60_000)
  await soon(() => container.textContent).toBe('')
  expect(getProjectChanges).toHaveBeenCalledTimes(2)
})
