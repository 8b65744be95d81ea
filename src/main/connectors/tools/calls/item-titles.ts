import { type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { ToolResult } from '../../contract/session.ts'
import { canon } from '../../ledger/intent/ids.ts'
import { leaves } from '../../ledger/intent/input-leaves.ts'
import { isItemId } from '../../ledger/intent/write-intent.ts'
import { collectRecords } from '../../results/items.ts'
import { MAX_FULL_RESULT_CHARS, resultText } from './call-texts.ts'

const MAX_TITLES = 1000

/** A short number, such as that of an issue, may be another item elsewhere in the service. */
const isTelling = (id: string) => /\D|^\d{8}/.test(id)

/** The title with the id by which people know the item. */
const named = (title: string, id: string) => {
  if (/^[\da-f-]{32,}$|^\d{8}/i.test(id)) return title
  return `${title} (${/^\d+$/.test(id) ? '#' : ''}${id})`
}

const recordsIn = (result: ToolResult) =>
  collectRecords(result.structuredContent ?? parseJson(resultText(result, MAX_FULL_RESULT_CHARS)))

/** Remembers the titles of items that were read, since a change names its item by the id only. */
export function createItemTitles() {
  const titles = new Map<string, string>()
  const keyOf = (connectionId: string, id: string) => `${connectionId} ${id.toLowerCase()}`

  return {
    note(connectionId: string, result: ToolResult): void {
      for (const { record, item } of recordsIn(result))
        for (const id of [record.id, record.identifier, record.key, record.uuid, record.gid])
          if ((typeof id === 'string' || typeof id === 'number') && isTelling(`${id}`))
            setNewest(titles, keyOf(connectionId, `${id}`), item.title, MAX_TITLES)
    },

    /** The title and the id of the item that a change is about, when it was read before. */
    find(connectionId: string, args: JsonObject): string | undefined {
      for (const { value } of leaves(args).filter(isItemId)) {
        const title = titles.get(keyOf(connectionId, value))
        if (title && title !== value) return named(title, value)
      }
      return undefined
    },
  }
}

/** The title and the id of the item that a read with this input has returned. */
export function titleIn(result: ToolResult, input: JsonObject): string | undefined {
  const id = leaves(input).find(isItemId)?.value
  if (!id) return undefined
  // A reply also holds other records, such as the kind of the item.
  const found = recordsIn(result).find(({ record }) =>
    Object.values(record).some((value) => canon(String(value)) === canon(id)),
  )
  return found && found.item.title !== id ? named(found.item.title, id) : undefined
}
