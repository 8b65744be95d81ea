/*
 * Reads a service by running its command-line tool in up to two rounds. The catalog and the
 * inventory must first show a tool that is installed and signed in. The first round runs the
 * commands that need no project, and the project ids in their output fill the placeholder in the
 * commands of the second. What succeeded is shortened to equal shares and joined into one text.
 */
import type { LookRefusal, LookResult } from '../../../shared/connectors/surfaces.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { compactOutput, projectIdsFrom } from './compact-output.ts'
import type { LookTools } from './look-tools.ts'
import { catalogEntry, type LookCommand } from './service-catalog.ts'
import type { SurfaceInventoryCache } from './surface-inventory.ts'

const LOOK_TIMEOUT_MS = 10_000
const MAX_OUTPUT_BYTES = 512 * 1024
const INVENTORY_WAIT_MS = 3000
const MAX_COMMANDS = 6
const MAX_PROJECTS = 2
const MAX_TEXT_CHARS = 6000
/** The shown command and the break before it. */
const HEAD_CHARS = 60
const PROJECT = '{project}'

interface ServiceLookDeps {
  inventory: Pick<SurfaceInventoryCache, 'forAsk'>
  tools: LookTools
}

interface Ran {
  shown: string
  stdout: string
}

const isForProject = (command: LookCommand) => command.some((arg) => arg.includes(PROJECT))

/** Reads a service with the user's own command-line tool for it. Never rejects. */
export async function runServiceLook(
  { inventory, tools }: ServiceLookDeps,
  { service }: { service: string },
): Promise<LookResult> {
  const entry = catalogEntry(service)
  const refuse = (reason: LookRefusal): LookResult => ({
    ok: false,
    service: service.toLowerCase(),
    reason,
    ...(entry && { dashboard: entry.home }),
  })
  if (!entry) return refuse('unknown-service')
  const { id, name, home, cli, projectPattern } = entry
  if (!cli?.look.length) return refuse('no-command')
  // A list that fails to build is treated like a missing one and ends in "no-cli".
  const known = await inventory.forAsk(INVENTORY_WAIT_MS).catch(() => undefined)
  const row = known?.cli.find((each) => each.service === id)
  if (!row) return refuse('no-cli')
  const { tool, authed } = row
  if (!authed) return refuse('not-signed-in')
  // Looked up anew, because the tool may have gone since the list was built.
  const path = await tools.find(tool)
  if (!path) return refuse('no-cli')

  // Runs the commands side by side but keeps their order in the result. One that is not allowed or
  // ends with another code than 0 drops out without stopping the rest.
  async function runAll(commands: readonly LookCommand[]): Promise<Ran[]> {
    const runs = commands.map(async (args): Promise<Ran[]> => {
      if (!tools.allows(tool, args)) return []
      const options = { timeoutMs: LOOK_TIMEOUT_MS, maxBytes: MAX_OUTPUT_BYTES }
      const { code, stdout } = await tools.run(path!, args, options)
      return code === 0 ? [{ shown: [tool, ...args].join(' '), stdout }] : []
    })
    return (await Promise.all(runs)).flat()
  }

  const plain = cli.look.filter((command) => !isForProject(command))
  const first = await runAll(plain.slice(0, MAX_COMMANDS))
  const listed = first.flatMap(({ stdout }) => projectIdsFrom(stdout, projectPattern))
  // Several outputs can name the same project, which must not take both places.
  const ids = [...new Set(listed)]
  const chosen = ids.slice(0, MAX_PROJECTS)
  const ofProjects = cli.look
    .filter(isForProject)
    .flatMap((command) => chosen.map((project) => command.map((arg) => arg.replaceAll(PROJECT, project))))
  // Without the lower bound of 0, a negative end would make slice count from the back.
  const second = await runAll(ofProjects.slice(0, Math.max(0, MAX_COMMANDS - plain.length)))

  const ran = [...first, ...second]
  if (ran.length === 0) return refuse('failed')
  // Six outputs get 6000 / 6 - 60 = 940 characters each, a single one 5940. No more than six can
  // run, so the share stays positive.
  const share = Math.floor(MAX_TEXT_CHARS / ran.length) - HEAD_CHARS
  const blocks = ran.map(({ shown, stdout }) => `$ ${shown}\n${compactOutput(stdout, share)}`)
  return {
    ok: true,
    service: id,
    source: `your ${name} CLI`,
    text: cutCharsSafe(blocks.join('\n\n'), MAX_TEXT_CHARS),
    commands: ran.map(({ shown }) => shown),
    dashboard: chosen.length === 1 && projectPattern ? new URL(chosen[0]!, `${home}/`).href : home,
  }
}
