/*
 * Tests the launcher form from opening it to a failed start, with a fake bridge in place of the
 * main process. It checks both what is sent and what the form still holds after the error.
 */
import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { BackgroundTerminalLauncher } from './terminal-launcher.tsx'

const { background } = IPC_DOMAIN

it('starts the chosen agent in the chosen project, and keeps the request when that fails', async () => {
  const main = installFakeBridge()
  // The first project of this list becomes the form's default, which is why the loop below finds a
  // button named "Project: shop".
  main.answer(background, 'jarn:backgroundProjects:list', () =>
    ['shop', 'blog'].map((projectName) => ({ projectName, projectPath: `/code/${projectName}` })),
  )
  // The start fails on purpose; a success would close the form and clear the request.
  main.answer(background, 'jarn:backgroundTasks:start', () => {
    throw new Error('No terminal is free.')
  })
  await render(<BackgroundTerminalLauncher onOpen={() => {}} />)
  await page.getByRole('button', { name: '＋ New terminal' }).click()
  // Each button's name includes its current value, so finding it also proves the default before
  // the choice is changed.
  for (const [label, option] of [
    ['Agent: Claude Code', 'Codex'],
    ['Project: shop', 'blog'],
  ] as const) {
    await page.getByRole('button', { name: label }).click()
    await page.getByRole('menuitemradio', { name: option }).click()
  }
  // The outer spaces separate the two texts checked below: the field keeps them, while the `goal`
  // that is sent is trimmed.
  await page.getByRole('textbox').fill(' add a feed ')
  await page.getByRole('button', { name: 'Start terminal' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No terminal is free.')
  await expect.element(page.getByRole('textbox')).toHaveValue(' add a feed ')
  expect(main.calls(background, 'jarn:backgroundTasks:start')).toMatchObject([
    [{ provider: 'codex', projectPath: '/code/blog', goal: 'add a feed', trigger: 'launcher' }],
  ])
})
