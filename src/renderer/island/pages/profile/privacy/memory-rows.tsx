/*
 * Shows the switch for Jarn's memory, the row that erases it, and the row for the screen history.
 * The parent owns whether memory is on; this component stores a change and reports it upwards.
 * Erasing goes through the page's memory first and the files kept on this computer second.
 */
import { listWords } from '../../../../../shared/util/words.ts'
import { MEMORY_ENABLED_KEY } from '../../../../shared/memory/store/memory-cache.ts'
import { usePageData } from '../../page-data.ts'
import { ConfirmRow } from '../../rows/confirm-row.tsx'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { dashToaster } from '../../toaster.ts'
import { ScreenHistoryRow } from './screen-history-row.tsx'

interface MemoryRowsProps {
  enabled: boolean
  onEnabled(enabled: boolean): void
}

/** What Jarn keeps of the user. */
export function MemoryRows({ enabled, onEnabled }: MemoryRowsProps) {
  const { memory } = usePageData()

  function change(on: boolean): void {
    // The other windows read the same storage.
    localStorage.setItem(MEMORY_ENABLED_KEY, on ? '1' : '0')
    // The parent hears of it without waiting for the bridge, and a failure there doesn't turn the
    // switch back.
    onEnabled(on)
    window.jarnMemory.setEnabled(on).catch(() => {})
  }
  // The order matters: only when the emptied memory is known to be stored does the rest go.
  async function erase(): Promise<void> {
    memory.purgeMemory()
    // Throwing hands the failure to `ConfirmRow` and leaves what this computer keeps untouched.
    if (!(await memory.memoryPersisted())) throw new Error('the memory was not erased')
    // The reply names what could not be deleted, so an empty list means success.
    const failed = await window.jarnMemory.deleteKept({ of: 'memory' })
    if (failed.length > 0) dashToaster.error(`Jarn could not delete ${listWords(failed)}. Try again.`)
    else dashToaster.success('Memory erased.')
  }

  return (
    <>
      <SwitchRow
        icon="brain"
        tint="pink"
        title="Memory"
        about={
          enabled
            ? 'Jarn remembers facts, rules and how you like answers.'
            : 'Off. Jarn uses and saves nothing that it remembers.'
        }
        checked={enabled}
        onChange={change}
      />
      <ConfirmRow
        icon="trash"
        tint="red"
        title="Erase memory"
        about="Deletes what Jarn remembers of you on all your computers. On this one also the history, finished background tasks with their reports, the sign-ins of Jarn's own browser and each “Don't ask again”."
        action="Erase"
        question="Erase all of it? You cannot bring it back."
        onConfirm={erase}
      />
      <ScreenHistoryRow />
    </>
  )
}
