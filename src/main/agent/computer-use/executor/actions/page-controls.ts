import { centreOf } from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import type { BrowserActResult } from '../../../../browsers/page/act/browser-act.ts'
import { browserActErrorText } from '../../../../browsers/page/act/error-text.ts'
import { inspectPoint } from '../../../../safety/gate/acts/inspect-point.ts'
import type { Desktop } from '../deps.ts'
import type { Aiming } from './aim.ts'
import type { Act } from './bracket.ts'
import type { Click } from './pointer-routes.ts'

type Judge = () => Promise<ExecActionResult | null>

export const isPageRow = (row: GuideElement): boolean => row.target?.source === 'dom'

/** Null when the usual route may go on. */
function finalResult(result: BrowserActResult): ExecActionResult | null {
  if (result.ok) return result
  if (result.fallThrough) return null
  return { ok: false, route: 'dom', error: browserActErrorText(result.error) }
}

/** Acts on the rows that a script read from a web page. Only the page can tell whether they are still there. */
export function createPageControls({ browsers, overlay }: Desktop, aiming: Aiming) {
  const inPage = async ({ target = {} }: GuideElement, action: 'click' | 'verify') =>
    finalResult(await browsers.browserAct({ target, action }))

  return {
    /** The check before the pointer or the keyboard goes to a page's row. Null lets the action go on. */
    async staleRefusal(row: GuideElement): Promise<ExecActionResult | null> {
      const result = await inPage(row, 'verify')
      return result?.ok ? null : result
    },

    /** Presses the row inside its page. `byPointer` takes over when the page did nothing and has not changed. */
    async domClick(
      act: Act,
      row: GuideElement,
      { target, point }: Pick<Click, 'target' | 'point'>,
      byPointer: (judge: Judge) => Promise<ExecActionResult>,
    ): Promise<ExecActionResult> {
      // The script presses the row's own element, whatever a hit test finds at its place.
      const own = inspectPoint(row, null)
      const held = await aiming.pressHold(own)
      if (held) return held
      const clickPoint = centreOf(row.bbox)
      overlay.pointer.point(clickPoint, row.bbox)
      let fellThrough = false
      const result = await act.send({ action: 'left_click', clickPoint }, async () => {
        const final = await inPage(row, 'click')
        fellThrough = !final
        return final ?? { ok: false }
      })
      if (!fellThrough) return result
      // A second judgement of the same control would take it for a repeated commit.
      return byPointer(async () => (target.label === own.label ? null : aiming.pressHold(target, point)))
    },
  }
}
