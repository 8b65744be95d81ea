/*
 * Runs the character frame's host in a real browser page, with a fake bridge and a message port in
 * place of the frame's window. Each test mounts through one helper, plays the main process by
 * emitting bridge events and the frame page by dispatching window messages, then checks what was
 * posted to the port or what is rendered. Nothing is posted before a ready message, so the tests
 * that read posts send one first.
 */
import { expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { CharacterFrameHost } from './frame-host.tsx'

const { settings, setup } = IPC_DOMAIN

async function mountHost() {
  const bridge = installFakeBridge()
  // Left open so that a test can let the reply to the first read arrive after a pushed event.
  const visible = Promise.withResolvers<boolean>()
  bridge.answer(settings, 'jarn:character:get', () => 'vibe')
  bridge.answer(settings, 'jarn:character:isVisible', () => visible.promise)
  const screen = await render(<CharacterFrameHost state="listening" />)
  // The test plays the frame page.
  const page = new MessageChannel().port1
  const posted = vi.spyOn(page, 'postMessage').mockReturnValue()
  Object.defineProperty(screen.container.querySelector('iframe'), 'contentWindow', { value: page })
  return {
    bridge,
    screen,
    visible,
    posted,
    sent: (type: string) =>
      posted.mock.calls.map(([message]) => message).filter((each) => each.type === type),
    say: (type: string, source: MessageEventSource = page) =>
      dispatchEvent(new MessageEvent('message', { data: { type }, source })),
  }
}

it('sends only the latest state once its own frame is ready, and again to each new document', async () => {
  const { screen, say, sent } = await mountHost()
  // This ready comes from the wrong source. If it counted, "speaking" would be posted too and the
  // list would not be just "thinking".
  say('jarn-rive-ready', window)
  await screen.rerender(<CharacterFrameHost state="speaking" />)
  await screen.rerender(<CharacterFrameHost state="thinking" />)
  const states = () => sent('jarn-rive-state').map(({ state }) => state)
  say('jarn-rive-ready')
  await soon(states).toEqual(['thinking'])
  say('jarn-rive-ready')
  await soon(states).toEqual(['thinking', 'thinking'])
})

it("shows the setup's art over the pick, and the newest pick once the art ends", async () => {
  const { bridge, say, sent } = await mountHost()
  const ids = () => sent('jarn-rive-character').map(({ id }) => id)
  bridge.emit(setup, 'jarn:characterArt', 'flyingloop')
  say('jarn-rive-ready')
  await soon(ids).toEqual(['flyingloop'])
  // The pick changes under the art, so the id stays "flyingloop" and nothing is posted until the
  // art becomes null.
  bridge.emit(settings, 'jarn:characterChanged', 'learn')
  bridge.emit(setup, 'jarn:characterArt', null)
  await soon(ids).toEqual(['flyingloop', 'learn'])
})

it('keeps playing when an older reply says that the window is hidden', async () => {
  const { bridge, screen, say, sent, visible } = await mountHost()
  bridge.emit(settings, 'jarn:characterVisible', true)
  visible.resolve(false)
  await screen.rerender(<CharacterFrameHost />)
  say('jarn-rive-ready')
  await soon(() => sent('jarn-rive-animate').map(({ on }) => on)).toEqual([true])
})

it('shows a still picture when the frame fails', async () => {
  const { screen, say } = await mountHost()
  say('jarn-rive-error')
  // A natural width is nonzero only once the image has loaded, so this also catches a broken
  // source.
  await soon(() => screen.container.querySelector('img')?.naturalWidth).toBe(192)
  expect(screen.container.querySelector('iframe')).toBeNull()
})
