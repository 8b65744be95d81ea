import { emitDiag } from '../../../../shared/diag/diag.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import type { OfferedTools } from '../../contract/task-tools.ts'
import type { ConnectorRun } from './run.ts'
import type { Wall } from './sign-in-line.ts'

/** The ask can't go on before the user has signed in or lifted a hold. */
export class WallMet extends Error {
  readonly wall: Wall

  constructor(wall: Wall) {
    super(wall.reason)
    this.wall = wall
  }
}

export class NoConnectorTools extends Error {
  override readonly name = 'NoConnectorTools'
}

async function discover({ deps, request, entry, tools, goal, schemas }: ConnectorRun): Promise<OfferedTools> {
  const askedAt = performance.now()
  const found = await tools.definitions(goal)
  for (const { name, input_schema } of found.tools) schemas.set(name, input_schema)
  emitDiag('ia.sample', {
    id: request.id,
    m: 'connector.discovery',
    n: found.tools.length,
    ms: Math.round(performance.now() - askedAt),
  })
  if (found.signedOut?.some((each) => each.service === entry.id)) throw new WallMet({ reason: 'signed_out' })
  if (found.tools.length > 0) return found
  const held = await deps.host.heldTools({ services: [entry.id] })
  const changed = held.filter(({ reason }) => reason === 'description_changed')
  if (changed.length > 0) throw new WallMet({ reason: 'changed_tools', holdCount: changed.length })
  throw new NoConnectorTools(`${entry.name} has no tools Jarn may use right now.`)
}

/** The tools that fit the ask, which are fetched once. Rejects with a `WallMet` or a `NoConnectorTools`. */
export function offeredTools(run: ConnectorRun): Promise<OfferedTools> {
  // A service may take longer to list its tools than the ask has time.
  run.offered ??= untilAborted(discover(run), run.signal)
  return run.offered
}
