/*
 * Returns the user of the session that the request came with.
 */
import { json, signedIn } from '../../http/endpoint.ts'

export const GET = signedIn(({ session }) => json(session.user))
