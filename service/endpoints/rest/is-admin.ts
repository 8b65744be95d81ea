/*
 * Answers true or false: whether the signed-in user's email is on the team list.
 */
import { json, signedIn } from '../../http/endpoint.ts'

export const POST = signedIn(({ session }, { settings }) => json(settings.team.includes(session.user.email)))
