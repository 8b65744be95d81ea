/*
 * Saves the part of the operations snapshot that should outlast the process and reads it back. The
 * same row filters run on both ways, so the caller can pass its whole state to `write`, and
 * unsuitable rows in the file are skipped one by one. Neither a failed read nor a reported write
 * failure stops the caller: the first gives an empty history, the second a warning.
 */
import {
  type OperationOutcome,
  type OperationOwner,
  type OperationRecord,
  type OperationsSnapshot,
  operationOwner,
} from '../../../shared/daily/operations.ts'
import { numberOr, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { StoredFile } from '../stored-file.ts'
import { isFinished } from './records.ts'

const FILE_FORMAT = {
  store: 'operations',
  version: 1,
  maxBytes: 4 * 1024 * 1024,
  reasons: {
    tooLarge: 'Operation history exceeds its size limit.',
    invalid: 'Operation history is invalid.',
    full: 'Operation history storage limit reached.',
  },
}

/** The other owners' questions end with the process, or their sources report them again. */
const STORED_OWNERS = new Set<OperationOwner | null>(['background', 'terminal', 'notify', 'restored'])

const isStored = (operationId: unknown) => STORED_OWNERS.has(operationOwner(textOr(operationId, '')))

/**
 * Running and waiting operations are left out, whoever owns them.
 */
const isKeptRecord = (row: Partial<OperationRecord>): row is OperationRecord =>
  isStored(row.id) && isFinished(row.status)

/**
 * The operation's own status does not matter here, so an open question is kept although its
 * waiting operation is not.
 */
const isKeptOutcome = (row: Partial<OperationOutcome>): row is OperationOutcome =>
  isStored(row.operationId) &&
  (row.state === 'pending' || row.state === 'away') &&
  [row.id, row.title, row.text, row.spoken].every((field) => typeof field === 'string')

/** The finished operations and the open outcomes on disk, so that the away list survives a restart. */
export class OperationHistory {
  readonly #file: StoredFile
  /**
   * Set while saving fails, so that a run of failures is logged once. A save that works resets it.
   */
  #failing = false

  constructor(path: string) {
    this.#file = new StoredFile(path, FILE_FORMAT)
  }

  read(): OperationsSnapshot {
    const stored = this.#readFile()
    // Filtered before the result is built, because the number of kept outcomes stands in for a
    // missing `available` count.
    const outcomes = objectsOf(stored?.outcomes).flatMap((row) => (isKeptOutcome(row) ? [row] : []))
    return {
      operations: objectsOf(stored?.operations).flatMap((row) => (isKeptRecord(row) ? [row] : [])),
      outcomes,
      available: numberOr(stored?.available, outcomes.length),
      delivered: numberOr(stored?.delivered, 0),
    }
  }

  write({ operations, outcomes, ...counts }: OperationsSnapshot): void {
    const failure = this.#file.write({
      operations: operations.filter(isKeptRecord),
      outcomes: outcomes.filter(isKeptOutcome),
      ...counts,
    })
    if (failure && !this.#failing)
      console.warn('[jarn-operations] Operations could not be saved; they stay in memory.', failure)
    this.#failing = failure !== null
  }

  #readFile() {
    try {
      return this.#file.read('operations', 'outcomes')
    } catch (error) {
      console.warn(
        '[jarn-operations] Could not restore operations; starting empty. The original file was preserved.',
        messageOf(error),
      )
      // With null, `read` returns empty lists and zero counts.
      return null
    }
  }
}
