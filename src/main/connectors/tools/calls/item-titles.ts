import { type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { ToolResult } from '../../contract/session.ts'
import { leaves } from '../../ledger/intent/input-leaves.ts'
import { isItemId } from '../../ledger/intent/write-intent.ts'
import { collectRecords } from '../../results/items.ts'
import { MAX_FULL_RESULT_CHARS, resultText } from './call-texts.ts'

const MAX_TITLES = 1000

/** A bare number may be another item elsewhere in the service. */
const isTelling = (id: unknown): id is string => typeof id === 'string' && /\D/.test(id)

/** Remembers the titles of items that were read, since a change names its item by the id only. */
export function createItemTitles() {
  const titles = new Map<string, string>()
  const keyOf = (connectionId: string, id: string) => `${connectionId} ${id.toLowerCase()}`

  return {
    note(connectionId: string, result: ToolResult): void {
      const value = result.structuredContent ?? parseJson(resultText(result, MAX_FULL_RESULT_CHARS))
      for (const { record, item } of collectRecords(value))
        for (const id of [record.id, record.identifier, record.key, record.uuid].filter(isTelling))
          setNewest(titles, keyOf(connectionId, id), item.title, MAX_TITLES)
    },

    /** The title and the id of the item that a change is about, when it was read before. */
    find(connectionId: string, args: JsonObject): string | undefined {
      for (const { value } of leaves(args).filter(isItemId)) {
        const title = titles.get(keyOf(connectionId, value))
        if (title && title !== value) return /^[\da-f-]{32,}$/i.test(value) ? title : `${title} (${value})`
      }
      return undefined
    },
  }
}
