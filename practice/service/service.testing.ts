import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'
import type { TokenReply } from '../../src/shared/backend/protocol.ts'
import { controlService } from './control.ts'
import { startService } from './service.ts'
import { DEFAULT_SETTINGS, type ServiceSettings } from './settings.ts'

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

/** A service of its own for each test of the file, on a free port and an empty folder. */
export function serviceForTests(settings: Partial<ServiceSettings> = {}) {
  const test = {
    folder: '',
    port: 0,
    log: [] as string[],
    control: controlService(0),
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

    async signUp(email: string): Promise<TokenReply> {
      const reply = await test.call('/auth/v1/signup', { body: { email, password: 'a good secret' } })
      return (await reply.json()) as TokenReply
    },
  }

  beforeEach(async () => {
    test.folder = mkdtempSync(join(tmpdir(), 'practice-service-'))
    test.log = []
    const log = (line: string) => test.log.push(line)
    const service = await startService({ port: 0, folder: test.folder, log, confirmMail: false, ...settings })
    test.port = service.port
    test.control = controlService(service.port)
    test.close = service.close
  })
  afterEach(async () => {
    await test.close()
    rmSync(test.folder, { recursive: true })
  })
  return test
}
