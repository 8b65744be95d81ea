import { asObject } from '../../../../shared/util/json.ts'
import type { KeyValueStore } from '../../../storage/key-value-store.ts'
import { parseUiMapControl, type UiMapControl, type UiMapKey } from './learned-control.ts'

/** The limit for one application. The least recently seen controls are evicted first. */
const CONTROLS_MAX = 600

export type UiMapStore = ReturnType<typeof createUiMapStore>

interface StoredControl extends UiMapControl {
  windowClass: string
}

const identityOf = ({ windowClass, role, label, group }: StoredControl) =>
  JSON.stringify([windowClass, role, label.toLowerCase(), group.toLowerCase()])

/** Keeps where applications have their controls. An update moves them, so only its last version counts. */
export function createUiMapStore(values: KeyValueStore) {
  function read({ bundleId, version }: Pick<UiMapKey, 'bundleId' | 'version'>): StoredControl[] {
    const app = asObject(values.get(bundleId))
    if (app?.version !== version || !Array.isArray(app.controls)) return []
    return app.controls.flatMap((raw) => {
      const control = parseUiMapControl(raw)
      const windowClass = asObject(raw)?.windowClass
      return control && typeof windowClass === 'string' ? [{ ...control, windowClass }] : []
    })
  }

  function record(key: UiMapKey, controls: readonly UiMapControl[]): number {
    const { bundleId, version, windowClass } = key
    const kept = new Map(read(key).map((control) => [identityOf(control), control]))
    for (const control of controls) {
      const seen = { ...control, windowClass }
      const identity = identityOf(seen)
      const known = kept.get(identity)
      kept.delete(identity)
      kept.set(identity, {
        ...known,
        ...seen,
        // An application's own name for a control takes precedence over an identical tooltip.
        source: known?.source === 'ax' ? 'ax' : seen.source,
        seen: (known?.seen ?? 0) + seen.seen,
      })
    }
    values.set(bundleId, { version, controls: [...kept.values()].slice(-CONTROLS_MAX) })
    return controls.length
  }

  /** Without its file, the map rescans everything each time. */
  function orElse<Result>(other: Result, work: () => Result): Result {
    try {
      return work()
    } catch (error) {
      console.warn('[jarn-uimap] what was learned can’t be read:', error)
      return other
    }
  }

  return {
    /** Returns how many controls were recorded. */
    record: (key: UiMapKey, controls: readonly UiMapControl[]): number =>
      controls.length > 0 ? orElse(0, () => record(key, controls)) : 0,

    controlsFor: (app: Pick<UiMapKey, 'bundleId' | 'version'>): UiMapControl[] =>
      orElse([], () => read(app).map(({ windowClass: _, ...control }) => control)),
  }
}
