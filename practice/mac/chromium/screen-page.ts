import type { Answers } from '../../../src/platform/chromium/peer.ts'
import type { ScreenCalls, ScreenNews } from '../screen/calls.ts'
import type { DevTools } from './devtools.ts'

const permissions = [
  'audioCapture',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'displayCapture',
  'notifications',
  'speakerSelection',
  'videoCapture',
]

export interface ScreenPage {
  readonly session: string
  call<M extends keyof ScreenCalls>(
    method: M,
    ...args: Parameters<Answers<ScreenCalls>[M]>
  ): Promise<ReturnType<ScreenCalls[M]>>
  resize(size: { width: number; height: number }): Promise<void>
  /** Calls without waiting. */
  tell<M extends keyof ScreenCalls>(method: M, ...args: Parameters<Answers<ScreenCalls>[M]>): void
}

/** A script in a page threw this. */
class ScriptError extends Error {}

/** Runs a script in the page and returns its value. Rejects if the script throws. */
export async function runScript(devtools: DevTools, session: string, expression: string): Promise<unknown> {
  const { result, exceptionDetails } = await devtools.send(
    'Runtime.evaluate',
    { expression, awaitPromise: true, returnByValue: true, userGesture: true },
    session,
  )
  if (!exceptionDetails) return result.value
  const { exception, text } = exceptionDetails
  throw new ScriptError(exception?.description ?? String(exception?.value ?? text))
}

/** A script that ends once its page has painted that many times. */
export const afterFrames = (count: number) => `(async () => {
  for (let frame = 0; frame < ${count}; frame++) await new Promise(requestAnimationFrame)
})()`

/** Connects to the page that will be the screen, and sizes it. `open` loads its address. */
export async function connectScreenPage(
  devtools: DevTools,
  size: { width: number; height: number },
  hear: (news: ScreenNews) => void,
) {
  const { targetInfos } = await devtools.send('Target.getTargets')
  const target = targetInfos.find((info: { type: string }) => info.type === 'page')
  const { sessionId: session } = await devtools.send('Target.attachToTarget', {
    targetId: target.targetId,
    flatten: true,
  })
  devtools.on('Runtime.bindingCalled', ({ name, payload }, from) => {
    if (from === session && name === 'tellScreenNews') hear(JSON.parse(payload))
  })
  devtools.on('Runtime.exceptionThrown', ({ exceptionDetails }, from) => {
    if (from !== session) return
    console.error(`[practice mac] ${exceptionDetails.exception?.description ?? exceptionDetails.text}`)
  })
  // The size excludes the window's frame, whose height is not known in advance.
  const resize: ScreenPage['resize'] = async (to) => {
    const { windowId } = await devtools.send('Browser.getWindowForTarget', {}, session)
    await devtools.send('Browser.setContentsSize', { windowId, ...to })
  }
  const sized = resize(size)
  devtools.tell('Runtime.enable', {}, session)
  devtools.tell('Runtime.addBinding', { name: 'tellScreenNews' }, session)
  devtools.tell('Page.enable', {}, session)
  // The screen keeps the focus while the person looks at another window of the real display.
  devtools.tell('Emulation.setFocusEmulationEnabled', { enabled: true }, session)

  const call: ScreenPage['call'] = (method, ...args) =>
    runScript(devtools, session, `practiceScreen.${method}(${JSON.stringify(args[0] ?? null)})`) as never
  const page: ScreenPage = {
    session,
    call,
    resize,
    tell: (method, ...args) =>
      void call(method, ...args).catch((error) => {
        // Any other error means that Chromium has exited, which is reported elsewhere.
        if (error instanceof ScriptError) console.error(`[practice mac] ${method}: ${error.message}`)
      }),
  }
  const lost = Promise.withResolvers<void>()
  devtools.on('Inspector.targetCrashed', (_, from) => from === session && lost.resolve())
  return {
    page,
    /** Resolves when the page has crashed or navigated away, taking all windows with it. */
    lost: lost.promise,
    async open(address: string) {
      // Granted in advance, so that Chromium never shows its own prompts.
      devtools.tell('Browser.grantPermissions', { permissions })
      const { errorText } = await devtools.send('Page.navigate', { url: address }, session)
      if (errorText) throw new Error(`The screen of the practice Mac could not be loaded: ${errorText}`)
      const loaded = `new Promise((done) => {
        if (document.readyState === 'complete') done()
        else addEventListener('load', () => done())
      })`
      await Promise.all([runScript(devtools, session, loaded), sized])
      // There is nothing to go back to.
      devtools.tell('Page.resetNavigationHistory', {}, session)
      devtools.on(
        'Page.frameNavigated',
        ({ frame }, from) => from === session && !frame.parentId && lost.resolve(),
      )
    },
  }
}
