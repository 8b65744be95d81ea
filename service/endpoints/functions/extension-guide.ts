/*
 * Hands a signed-in user's call to one of the guide modes.
 */
import { GUIDE_MODES } from '../../guide/guide.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode } from '../../http/modes.ts'

export const POST = signedIn(byMode(GUIDE_MODES), 20 * MEGABYTE)
