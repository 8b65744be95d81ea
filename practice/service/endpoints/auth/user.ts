/*
 * Answers signed-in callers with the user of their session.
 */
import { json, signedIn } from '../../endpoint.ts'

export const GET = signedIn(({ session }) => json(session.user))
