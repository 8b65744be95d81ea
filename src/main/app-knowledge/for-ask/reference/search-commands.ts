/*
 * Searches one application's reference for a query and returns ranked rows of its commands,
 * controls and inputs. The three lists go through the same steps: `rankReferences` orders them
 * against the shortened query, then a `first…` helper takes rows up to one shared count. A query
 * with no words left after normalising skips the ranking, so the caller still learns the surface
 * and whether commands are known.
 */
import type { CommandSearchResult } from '../../../../shared/ipc/app-knowledge.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { rankReferences } from '../ranking/rank-references.ts'
import type { AppReference } from './app-reference.ts'
import { firstCommands, firstControls, firstInputs } from './clean-rows.ts'
import { COMMAND_BLOCK_MAX_COMMANDS } from './pick-for-ask.ts'

const COMMAND_SEARCH_MAX_LIMIT = 24
const QUERY_MAX = 400

/** Finds the commands, controls and inputs of an application that a query begins, names or describes. */
export function searchCommands(
  reference: AppReference,
  query: string,
  { limit, drop }: { limit?: number; drop?: ReadonlySet<string> } = {},
): CommandSearchResult {
  const { surface, commands, controls, inputs } = reference
  // Zero, NaN and a missing limit all fall back to the default through `||`. Any other limit is
  // rounded down and forced into 1 to 24: 2.7 gives 2, 100 gives 24, and both 0.5 and -3 give 1.
  const count = clamp(Math.floor(limit || COMMAND_BLOCK_MAX_COMMANDS), 1, COMMAND_SEARCH_MAX_LIMIT)
  // `known` tells whether the reference holds commands at all, whatever the query finds. With
  // `known` true, an empty `commands` means that nothing matched.
  const found: CommandSearchResult = { surface, commands: [], known: commands.length > 0 }
  if (surface?.kind === 'command-line') found.entry = reference.entryStyle
  const wanted = cutCharsSafe(query, QUERY_MAX)
  // The test uses the normalised text, but the ranking below gets the text as it was typed, cut to
  // `QUERY_MAX`.
  if (!normText(wanted)) return found

  found.commands = firstCommands(rankReferences(commands, wanted, { drop }), count)
  const foundControls = firstControls(rankReferences(controls, wanted, { drop }), count)
  const foundInputs = firstInputs(rankReferences(inputs, wanted, { drop }), count)
  // Controls and inputs are left out when none were found, while `commands` is always present.
  // Readers need a fallback such as `?? []`.
  if (foundControls.length > 0) found.controls = foundControls
  if (foundInputs.length > 0) found.inputs = foundInputs
  return found
}
