import { answerAsk } from '../../asks/answer.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode } from '../../http/modes.ts'

export const POST = signedIn(byMode({ '': answerAsk }), 20 * MEGABYTE)
