/*
 * Opens a test window whose voice connects, brings up a line in one of two ways, and returns the
 * page with shortcuts that act on that line.
 */
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../../window/app.testing.ts'

/** The character window with a live line up. */
export async function openWithLine({ handsFree = false } = {}) {
  const page = await openWindow()
  page.voice.outcome = 'connect'
  if (handsFree) await page.ask('keep listening')
  else page.app.line.host.attachAmbient()
  await page.wait()
  // The line exists only once the ask or the ambient attach has been given time to run, hence the
  // wait before this.
  const line = page.voice.lines[0]!

  return {
    ...page,
    line,
    said: () => page.requests().map(({ said }) => said),
    tool: (name: string, args: Record<string, unknown> = {}) => line.on.onToolCall({ name, args }),
    press: (button: 'end' | 'reconnect' | 'toggleMute') =>
      page.main.emit(IPC_DOMAIN.voice, `realtime:${button}`),
    /** Resolves to whether the window took the ask. */
    async hear(text: string) {
      const taken = line.hear(text)
      await page.wait()
      return taken
    },
  }
}
