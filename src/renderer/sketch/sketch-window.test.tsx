/*
 * Plays the sketch window against a fake bridge and checks when a message from the main process
 * restarts the lesson.
 */
import { flushSync } from 'react-dom'
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../shared/bridge/fake-bridge.testing.ts'
import { SketchWindowApp } from './sketch-window.tsx'

const drawing = () => document.querySelector('svg')
const caption = () => document.querySelector('figcaption')?.textContent

it('plays the table lesson by default, and starts over only for another topic', async () => {
  const main = installFakeBridge()
  // flushSync renders the new topic before send returns, so the checks below need no waiting.
  const send = (topic: string) => flushSync(() => main.emit(IPC_DOMAIN.overlay, 'overlay:sketch', { topic }))
  await render(<SketchWindowApp firstTopic="" />)
  await soon(caption).toMatch(/table|row|cell/)
  const first = drawing()

  send('table')
  send('')
  // The same element proves that neither the repeated nor the empty topic mounted a new lesson.
  expect(drawing()).toBe(first)

  send('volcano')
  expect(caption()).toContain('no sketch of “volcano”')
  send('table')
  expect(caption()).toBe('')
  expect(drawing()).not.toBeNull()
})
