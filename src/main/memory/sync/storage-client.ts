import { randomUUID } from 'node:crypto'
import {
  MEMORY_BUCKET,
  STORAGE_READ_PATH,
  STORAGE_WRITE_PATH,
} from '../../../shared/backend/protocol/storage.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'

const STORAGE_TIMEOUT_MS = 20_000

export interface StorageReply {
  /** 404 for a missing object, and 401 when no request was sent for lack of a token. */
  status: number
  etag: string | null
  body: string
}

/** A call rejects when there is no response. */
export interface StorageClient {
  head(path: string): Promise<StorageReply>
  get(path: string): Promise<StorageReply>
  put(path: string, body: string, contentType: string): Promise<StorageReply>
}

interface StorageClientOptions {
  supabaseUrl: string
  anonKey: string
  /** Resolves to nothing when the folder's owner is not the signed-in user. */
  getAccessToken(): Promise<string | null>
}

/** The hosted platform answers 400 for a missing object, with the true status in the body. */
const storageNotFound = ({ status, body }: StorageReply) => status === 400 && /not.?found/i.test(body)

export function createSupabaseStorageClient(options: StorageClientOptions): StorageClient {
  async function request(
    route: string,
    path: string,
    init: RequestInit & { headers?: Record<string, string> },
  ): Promise<StorageReply> {
    const token = await options.getAccessToken()
    if (!token) return { status: 401, etag: null, body: '' }
    const object = path.split('/').map(encodeURIComponent).join('/')
    // The query keeps any cache between here and the bucket from answering a read.
    const query = route === STORAGE_READ_PATH ? `?sync=${randomUUID()}` : ''
    const response = await fetch(
      `${trimEndChars(options.supabaseUrl, '/')}${route}${MEMORY_BUCKET}/${object}${query}`,
      {
        ...init,
        headers: { apikey: options.anonKey, Authorization: `Bearer ${token}`, ...init.headers },
        signal: AbortSignal.timeout(STORAGE_TIMEOUT_MS),
      },
    )
    return { status: response.status, etag: response.headers.get('etag'), body: await response.text() }
  }

  return {
    async head(path) {
      const reply = await request(STORAGE_READ_PATH, path, { method: 'HEAD', cache: 'no-store' })
      return reply.status === 400 ? { ...reply, status: 404 } : reply
    },
    async get(path) {
      const reply = await request(STORAGE_READ_PATH, path, { cache: 'no-store' })
      if (reply.status === 200) return reply
      return { status: storageNotFound(reply) ? 404 : reply.status, etag: null, body: '' }
    },
    put: (path, body, contentType) =>
      request(STORAGE_WRITE_PATH, path, {
        method: 'POST',
        body,
        headers: { 'Content-Type': contentType, 'x-upsert': 'true', 'cache-control': '0' },
      }),
  }
}
