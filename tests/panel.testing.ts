import { retry } from '../practice/jarn-controls.ts'
import type { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const FOCUSED = `(() => {
  const { ariaLabel, labels, innerText, title } = document.activeElement
  return (ariaLabel || labels?.[0]?.innerText || innerText || title || '').replace(/\\s+/g, ' ').trim()
})()`

const TAB_STOP = `document.querySelector('[role=tab][tabindex="0"]').textContent`
const OPEN_TAB = `document.querySelector('[role=tab][aria-selected=true]')?.textContent`

/** Uses the pages of the island's panel by keyboard alone. */
export function panelKeys(jarn: ReturnType<typeof jarnForTests>) {
  const keys = (keys: string) => jarn.person.call('pressKeys', { keys })

  /** Moves the focus with Tab until it is on the control whose name begins so. */
  async function tabTo(name: string, back = false): Promise<void> {
    let pressesElsewhere = 0
    for (let presses = 0; presses < 120 && pressesElsewhere < 10; presses++) {
      await keys(back ? 'shift+tab' : 'tab')
      if ((await jarn.run<string>('island.html', FOCUSED)).startsWith(name)) return
      if (!(await jarn.run('island.html', 'document.hasFocus()'))) pressesElsewhere++
    }
    throw new Error(`Tab does not reach "${name}".`)
  }

  return {
    keys,
    tabTo,
    /** Opens the page of a tab, and resolves when it shows the text. */
    async openPage(tab: string, text: string): Promise<void> {
      // On a busy machine the island can still retract after it opened. The user then opens it again.
      await retry(async () => {
        await jarn.summon()
        if (await jarn.run('island.html', `document.querySelector('.notch[data-mode=answer]') !== null`)) {
          await keys('escape')
          await jarn.summon()
        }
        // The tabs are one stop, between which the arrows move.
        await tabTo(await jarn.run<string>('island.html', TAB_STOP))
        for (let presses = 0; presses < 8; presses++) {
          if ((await jarn.run<string>('island.html', FOCUSED)) === tab) break
          await keys('right')
        }
        await keys('enter')
        if ((await jarn.run('island.html', OPEN_TAB)) !== tab) throw new Error(`Enter opened no "${tab}".`)
      })
      await soon(jarn.island).toContain(text)
    },
  }
}
