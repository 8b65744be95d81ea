/*
 * Reads the requested text aloud, passing the checked request to readAloud as it is.
 */
import { TtsRequest } from '../../../src/shared/backend/protocol/speech.ts'
import { readJson, withKey } from '../../http/endpoint.ts'
import { readAloud } from '../../speech/read-aloud.ts'

export const POST = withKey((call, service) => readAloud(call, service, readJson(call, TtsRequest)))
