/*
 * Builds the handlers that run a caller's script in a window's page, and one that changes a
 * localStorage key in the character page. Each checks the body first (400), then looks up the
 * window (503), so a window may open or close between requests. A script that throws is not caught
 * here: the handler's promise rejects.
 */
import type { AppWindow } from '../../../../platform/windows.ts'
import { type DebugRoute, type DebugRoutes, pageOf, readFields, refuse } from '../route.ts'

const STORAGE_KEY = /^[\w.:-]{1,64}$/
const STORAGE_VALUE_MAX = 256

interface PageRoutesDeps {
  getCharacterWindow(): AppWindow | null
  getStageWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
}

function evalRoute(name: string, getWindow: () => AppWindow | null, onlyVisible = false): DebugRoute {
  return async (body) => {
    const { js } = readFields(body)
    if (typeof js !== 'string' || js === '') return refuse(400, 'no js')
    const window = getWindow()
    const page = pageOf(window)
    if (!page) return refuse(503, `no ${name} window`)
    // Tested after the 503, so a missing window and a hidden one get different answers.
    if (onlyVisible && !window?.isVisible()) return refuse(409, `${name} hidden`)
    return { body: { ok: true, result: await page.run(js) } }
  }
}

/** Routes into the pages: scripts that run there, and the character window's storage. */
export function pageRoutes(deps: PageRoutesDeps): DebugRoutes {
  const { getCharacterWindow, getStageWindow, getIslandWindow } = deps
  return {
    'POST /character-eval': evalRoute('character', getCharacterWindow),
    'POST /stage-eval': evalRoute('stage', getStageWindow),
    'POST /island-eval': evalRoute('island', getIslandWindow, true),

    async 'POST /storage'(body) {
      const { key, value } = readFields(body)
      if (typeof key !== 'string' || !STORAGE_KEY.test(key))
        return refuse(400, 'key must match [A-Za-z0-9_.:-]{1,64}')
      const page = pageOf(getCharacterWindow())
      if (!page) return refuse(503, 'no window')
      const name = JSON.stringify(key)
      // Cut before quoting, because a cut afterwards could remove the closing quote or split an
      // escape. Quoting keeps the text inside its literal: it"s becomes "it\"s".
      const stored = JSON.stringify(String(value ?? '').slice(0, STORAGE_VALUE_MAX))
      // Null and a missing value both remove the key, while 0, false and '' are stored as text.
      const change = (value ?? null) === null ? `removeItem(${name})` : `setItem(${name}, ${stored})`
      const kept = await page.run(`localStorage.${change}; localStorage.getItem(${name})`)
      return { body: { ok: true, key, value: kept } }
    },
  }
}
