import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { chromium } from 'playwright'
import { findChromium } from '../mac/chromium/launch.ts'

export interface FakeElectronSettings {
  system: 'darwin' | 'win32'
  /** The folder for the files of the run. */
  folder: string
  /** The built main process. */
  entry: string
  /** The address of the running Chromium. */
  browser: string
}

/**
 * Calls a method of the page with this file name, chooses a row of the tray's menu, or turns to another application.
 */
export type PersonCall =
  { file: string; method: keyof Page; args: unknown[] } | { choose: string } | { leave: true }

interface StartOptions extends Omit<FakeElectronSettings, 'browser'> {
  /** The folder that holds the application's package.json. */
  application: string
  environment: NodeJS.ProcessEnv
}

/** Starts a built application on the fake. The fake has a process of its own, because it changes Node's globals. */
export async function startOnFakeElectron({ application, environment, ...settings }: StartOptions) {
  const browser = await chromium.launchServer({
    executablePath: findChromium(process.env),
    // The microphone, which hears a beep. The fake asks the application for the permission.
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  })
  const child = fork(join(import.meta.dirname, 'run.ts'), [application], {
    env: {
      ...environment,
      JARN_FAKE_ELECTRON: JSON.stringify({ ...settings, browser: browser.wsEndpoint() }),
    },
    silent: true,
  })
  const ended = once(child, 'exit').finally(() => browser.close())
  const calls = new Map<number, PromiseWithResolvers<unknown>>()
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => (output += text))
  child.on('exit', () => {
    for (const call of calls.values()) call.reject(new Error('the application has ended'))
  })
  child.on('message', ({ id, value, failure }: { id: number; value?: unknown; failure?: string }) => {
    if (failure) calls.get(id)!.reject(new Error(failure))
    else calls.get(id)!.resolve(value)
  })
  function act(call: PersonCall): Promise<unknown> {
    const answer = Promise.withResolvers<unknown>()
    const id = calls.size
    calls.set(id, answer)
    child.send({ id, call }, (error) => error && answer.reject(error))
    return answer.promise
  }

  return {
    child,
    /** What the application has printed. */
    output: () => output,
    /** Resolves with the exit code and the signal. */
    ended,
    /** Calls a method of the page with this file name. */
    onPage: (file: string, method: keyof Page, ...args: unknown[]) => act({ file, method, args }),
    /** Chooses a row of the tray's menu. */
    choose: (row: string) => act({ choose: row }),
    /** Turns to another application. */
    leave: () => act({ leave: true }),
    async close() {
      child.kill()
      await ended
    },
  }
}
