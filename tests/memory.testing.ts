import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { MemorySnapshot } from '../src/shared/ipc/memory.ts'
import { isStatement } from '../src/shared/memory/item.ts'
import { loggedAsk } from './asks.testing.ts'
import type { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** What the memory tests do with a Jarn. */
export function memoryOf(jarn: ReturnType<typeof jarnForTests>) {
  const snapshot = () => jarn.run<MemorySnapshot>('island.html', 'jarnMemory.load(true)')

  async function type(said: string) {
    // The island retracts shortly after an ask without an answer, also when it was opened again meanwhile.
    await soon(() => jarn.run('island.html', `!document.querySelector('.notch[data-mode=working]')`)).toBe(
      true,
    )
    await jarn.ask(said)
  }

  /** For an ask that the page answers itself. Resolves when the island has shown the reply. */
  async function tell(said: string, reply: string) {
    const shown = await jarn.recordIsland()
    await type(said)
    await soon(shown).toContain(reply)
  }

  /** For an ask that goes to the agent loop. Each text must be asked only once in a file. Resolves to the ask's last step. */
  async function ask(said: string) {
    await type(said)
    await soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)
    return entriesOf(loggedAsk(jarn.userData, said), 'step').at(-1)?.result
  }

  /** Writes as a window does. Resolves to whether the write was confirmed. */
  const write = (input: object) =>
    jarn.run<boolean>('island.html', `jarnMemory.write(${JSON.stringify(input)}).then(({ ok }) => ok)`)

  return {
    snapshot,
    ask,
    tell,
    /** The saved facts and preferences, without the records of asks. */
    texts: async () =>
      (await snapshot()).items
        .filter(isStatement)
        .map(({ text }) => text)
        .sort(),
    write,
    /** Erases all of it, as the button in the settings does. Resolves to what could not be deleted. */
    async erase() {
      const isWritten = await write({ purge: true })
      const failed = await jarn.run<string[]>('island.html', `jarnMemory.deleteKept({ of: 'memory' })`)
      return isWritten ? failed : ['memory', ...failed]
    },
    async forget(subject: string) {
      await tell(`Forget that ${subject}`, 'Say yes to forget it.')
      await jarn.press('Yes', 'island.html')
      await soon(jarn.island).toContain('I forgot 1 saved note.')
    },
  }
}
