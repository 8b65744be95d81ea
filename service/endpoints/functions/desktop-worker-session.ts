import type { WorkerSessionReply } from '../../../src/shared/backend/protocol/worker-session.ts'
import { json, signedIn } from '../../http/endpoint.ts'

/** No cloud service runs sessions for this one, so the workers' turns stay on their computers. */
export const POST = signedIn(() =>
  json({ provider: 'local', reason: 'not_configured' } satisfies WorkerSessionReply),
)
