import type { JsonObject } from '../../../shared/util/json.ts'
import { capitalised } from '../../../shared/util/words.ts'
import type { ConnectorSession } from '../contract/session.ts'
import { ToolFailure, UnclearWrite } from '../services/session/failures.ts'
import { ToolSession } from '../services/session/tool-session.ts'
import { MESSAGES_OFF } from './access/missing-access.ts'
import { helperErrorText } from './error-text.ts'
import type { LocalHelper, LocalReply } from './helper.ts'
import { LOCAL_SOURCE_TOOLS } from './tools/tools.ts'
import { pathInVault } from './vault-path.ts'

/** The details of an op that ended early, after which an app may still make the change. */
const STOPPED = 'stopped'
const INTERRUPTIONS = ['timed out', STOPPED]

interface SourceSessionDeps {
  helper: LocalHelper
  /** The folder that the user chose; empty when there is none. */
  vault(): string
  mayReadMessages(): boolean
}

/** The vault that the user chose replaces whatever the model names, and paths stay inside it. */
async function vaultArguments(vault: string, args: JsonObject): Promise<JsonObject> {
  const { vault_root: _root, path, ...others } = args
  if (!vault) return { ...others, ...(path !== undefined && { path }) }
  const inner = typeof path === 'string' ? { path: await pathInVault(vault, path) } : {}
  return { ...others, ...inner, vault_root: vault }
}

/** Opens a session whose tools the ops with their names answer. */
export function localSourceSession(
  service: string,
  { helper, vault, mayReadMessages }: SourceSessionDeps,
): ConnectorSession {
  async function run(tool: string, args: JsonObject, signal?: AbortSignal): Promise<LocalReply> {
    const input = service === 'obsidian' ? await vaultArguments(vault(), args) : args
    return helper(tool, input, signal)
  }

  return new ToolSession({
    service,
    api: undefined,
    explain: () => 'The Mac could not do that.',
    tools: (LOCAL_SOURCE_TOOLS.get(service) ?? []).map((listed) => ({
      listed,
      async run(_api, args, signal) {
        const reads = listed.annotations?.readOnlyHint === true
        if (service === 'messages' && reads && !mayReadMessages()) throw new ToolFailure(MESSAGES_OFF)
        const reply = await run(listed.name, args, signal)
        if (!reply.ok) {
          const { detail = '' } = reply
          if (!reads && INTERRUPTIONS.includes(detail))
            throw new UnclearWrite(capitalised(service), detail === STOPPED)
          throw new ToolFailure(helperErrorText(reply, listed.name))
        }
        const { ok: _ok, ...fields } = reply
        return fields
      },
    })),
  })
}
