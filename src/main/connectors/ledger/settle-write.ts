import type { JsonObject } from '../../../shared/util/json.ts'
import { shortHash } from './intent/words.ts'
import { adoptIds, type WriteIntent } from './intent/write-intent.ts'
import { readbackState } from './readback/readback-state.ts'
import { relateRead } from './readback/relate-read.ts'
import type { LedgerWrite } from './receipt.ts'

/** Tools that change an item in place. What others add to an item, such as a comment, may be missing from its own record. */
const UPDATE_VERB = /(?:^|[_-])(?:update|edit|set|save|patch|rename|change|modify|move)(?=[_A-Z-]|$)/

/** Whether the intent repeats the write, or what the model had asked for before the user changed it. */
export const isSameWrite = ({ key }: WriteIntent, { intent, asked }: LedgerWrite): boolean =>
  key === intent.key || key === asked?.key

/** Updates the write's receipt, which the ledger has already handed out. */
export function stampReceipt({ receipt, intent, landed, readback }: LedgerWrite): void {
  const [id] = intent.ids
  const place = [...intent.destination]
  if (id) receipt.resource = shortHash(id)
  else delete receipt.resource
  if (place.length > 0) receipt.workspace = shortHash(place)
  else delete receipt.workspace
  receipt.digest = intent.digest
  receipt.readback = landed === 'no' ? 'pending' : readback
}

export interface Read {
  input: JsonObject
  text: string
  /** The text is not the whole list. */
  isPart: boolean
}

/** Settles what a successful read shows of an earlier write to the same service. */
export function settleWrite(write: LedgerWrite, { input, text, isPart }: Read): void {
  const { intent, receipt, before } = write
  if (write.landed === 'no') return
  const evidence = relateRead(intent, input, text, isPart)
  const { relation, byId, targeted, ids = [] } = evidence
  const isUnclear = write.landed === 'unknown'
  const settle = (landed: 'yes' | 'no') => {
    write.landed = landed
    receipt.lookup = landed === 'yes' ? 'found' : 'absent'
    if (landed === 'yes') write.recovered = true
  }

  if (relation === 'absent' && isUnclear) settle('no')
  if (relation === 'found') {
    // An item that was there before the write only has the same name.
    if (!byId && ids.length > 0 && ids.every(({ id }) => before.has(id))) return
    let state = readbackState(intent, evidence, text)
    if (intent.removal) {
      if (isUnclear && state === 'verified') settle('yes')
      else if (isUnclear && state === 'mismatch') settle('no')
    } else {
      // An item that the write names was there before it, so finding it proves nothing.
      const provesLanding = intent.ids.length === 0 || intent.fields.length === 0 || state === 'verified'
      if (isUnclear && provesLanding) {
        settle('yes')
        if (!byId) write.foundByName = true
      } else if (isUnclear && state === 'mismatch' && UPDATE_VERB.test(write.tool)) settle('no')
      if (!write.foundByName) adoptIds(intent, ids)
      const provesOnlyName = intent.fields.every((field) => intent.identifying.includes(field))
      if (state === 'verified' && write.foundByName && provesOnlyName) state = 'read_back'
    }
    if (targeted || state === 'verified' || write.readback === 'pending') write.readback = state
  }
  stampReceipt(write)
}

/** A read of a removed item may fail because the item is not there. That proves the removal. */
export function settleFailedRead(write: LedgerWrite, input: JsonObject, text: string): void {
  const { intent } = write
  if (!intent.removal) return
  const evidence = relateRead(intent, input, text, true)
  if (evidence.targeted && readbackState(intent, evidence, text) === 'verified')
    settleWrite(write, { input, text, isPart: true })
}
