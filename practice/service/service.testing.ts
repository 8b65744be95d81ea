import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'
import type { TokenReply } from '../../src/shared/backend/protocol/accounts.ts'
import { type ScriptedModel, startScriptedModel } from '../model/server.ts'
import { type PracticeSpeech, startPracticeSpeech } from '../speech/server.ts'
import { controlService } from './control.ts'
import { startPracticeService } from './service.ts'
import { DEFAULT_SETTINGS, type PracticeSettings } from './settings.ts'

interface CallOptions {
  method?: string
  /** The public key when absent, as for someone signed out. */
  token?: string
  /** Forms and bytes go as they are, everything else as JSON. */
  body?: object
  headers?: Record<string, string>
  signal?: AbortSignal
}

const isRaw = (body: unknown): body is URLSearchParams | Uint8Array<ArrayBuffer> =>
  body instanceof URLSearchParams || body instanceof Uint8Array

/** A service and a scripted model for each test of the file, on a free port and an empty folder. */
export function serviceForTests(settings: Partial<PracticeSettings> = {}) {
  let user: Promise<TokenReply> | undefined
  const test = {
    folder: '',
    port: 0,
    log: [] as string[],
    control: controlService(0),
    model: undefined as unknown as ScriptedModel,
    speech: undefined as unknown as PracticeSpeech,
    close: async () => {},

    /** Sends what the application sends. */
    call(
      path: string,
      { method, token = DEFAULT_SETTINGS.publicKey, body, headers, signal }: CallOptions = {},
    ) {
      return fetch(`http://127.0.0.1:${test.port}${path}`, {
        method: method ?? (body ? 'POST' : 'GET'),
        headers: { apikey: DEFAULT_SETTINGS.publicKey, authorization: `Bearer ${token}`, ...headers },
        body: isRaw(body) ? body : body && JSON.stringify(body),
        redirect: 'manual',
        signal,
      })
    },

    /** The access token of a user who is signed up at the first call. */
    async token(): Promise<string> {
      user ??= test.signUp('user@example.com')
      return (await user).access_token
    },

    async signUp(email: string): Promise<TokenReply> {
      const reply = await test.call('/auth/v1/signup', { body: { email, password: 'a good secret' } })
      return (await reply.json()) as TokenReply
    },
  }

  beforeEach(async () => {
    test.folder = mkdtempSync(join(tmpdir(), 'practice-service-'))
    test.log = []
    user = undefined
    const log = (line: string) => test.log.push(line)
    test.model = await startScriptedModel()
    test.speech = await startPracticeSpeech()
    const service = await startPracticeService({
      port: 0,
      folder: test.folder,
      log,
      confirmMail: false,
      model: test.model.settings,
      speech: test.speech.settings,
      ...settings,
    })
    test.port = service.port
    test.control = controlService(service.port)
    test.close = service.close
  })
  afterEach(async () => {
    await test.close()
    await test.model.close()
    await test.speech.close()
    rmSync(test.folder, { recursive: true })
  })
  return test
}
