/*
 * Follows what "it" means across asks in a window whose pull request read is mocked. Answers that
 * come from the repository claim leave `requests()` empty, so its length shows which asks went on
 * to the agent loop.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import type { PullRequestAnswer } from '../../../../../shared/ipc/project-git.ts'
import { openWindow } from '../../app.testing.ts'

const text = '#7 "Add a cart" by kim is open.'

it('takes "it" for the last pull request until the user asks about something else', async () => {
  const page = await openWindow((main) => {
    main.answer(
      IPC_DOMAIN.background,
      'jarn:projects:pullRequests',
      (): PullRequestAnswer => ({ ok: true, text, say: text, repo: 'ada/shop', numbers: [7] }),
    )
  })
  await page.ask('what about PR 7?')
  await page.ask('is it ready?')
  expect([page.island().answer, page.requests()]).toEqual([text, []])
  // An ask about neither repositories nor pull requests ends the reference to number 7. The same
  // question then goes to the agent loop, which makes two requests with this one.
  await page.ask('order a pizza')
  await page.end({ done_basis: 'verified' })
  await page.ask('is it ready?')
  expect(page.requests()).toHaveLength(2)
})
