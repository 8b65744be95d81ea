import type { GuideController } from '../../controller/guide-controller.ts'

interface RefusalNoticeDeps {
  jarn: Pick<Window['jarn'], 'islandPeek'>
  controller: Pick<GuideController, 'task' | 'island'>
}

/**
 * Tells the user why there is no voice when only they can change that. Each reason is told once, as soon as no task runs:
 * most lines are opened at the beginning of an ask, whose answer may take longer than a notice stays.
 */
export function createRefusalNotice({ jarn, controller: { task, island } }: RefusalNoticeDeps) {
  const told = new Set<string>()
  let waiting = ''

  async function tell(): Promise<void> {
    if (!waiting || task.getState().active) return
    const line = waiting
    waiting = ''
    // A closed island shows the line by itself.
    const peek = await jarn.islandPeek(line).catch(() => null)
    if (!peek?.closed) island.showNotice(line)
  }

  return {
    note(reason: string): void {
      if (told.has(reason)) return
      told.add(reason)
      waiting = reason
      void tell()
    },
    release: task.onStateChange(() => void tell()),
  }
}
