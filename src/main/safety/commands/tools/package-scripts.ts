/*
 * Finds a named script in the project's package.json and judges the commands in it as if they had
 * been typed. The folders that may hold the manifest are worked out first, then the script is
 * judged in each of them together with its "pre" and "post" hooks. The result is the worst verdict
 * of all, or undefined when no manifest has the script, so that the caller can decide what the
 * name means instead.
 */
import { join } from 'node:path'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import type { Call } from '../context.ts'
import { has, quoteArg } from '../shell/word.ts'
import { ask, type Verdict, worst } from '../verdict.ts'
import { runsOwnWrites } from './table.ts'

/**
 * A script may run further scripts, so judging can nest; from this depth on the answer is a
 * question.
 */
const DEPTH_MAX = 5
export const FOLDER_OPTIONS = ['--prefix', '--cwd', '--dir', '-C']
const WORKSPACE_OPTIONS = ['-w', '-F', '-r', '--workspace', '--workspaces', '--filter', '--recursive']
/** Where projects keep the packages of a workspace. */
const PACKAGE_FOLDERS = ['packages', 'apps', 'libs', 'services', 'modules', 'examples']

/** The folders whose manifest may hold the script: the project's own, or those of its workspaces. */
function scriptFolders({ args, state, context }: Call): string[] {
  const { disk, workspace } = context
  const holdsManifest = (folder: string) => disk.exists(join(folder, 'package.json'))
  // The current folder wins over the workspace. If neither has a manifest, the current folder is
  // kept and the search simply finds no script.
  const own = [state.cwd, workspace].find(holdsManifest) ?? state.cwd
  if (!has(args, ...WORKSPACE_OPTIONS)) return [own]
  // Looks one level down, as in "packages/ui", and the filter below drops entries without a
  // manifest.
  const inside = PACKAGE_FOLDERS.flatMap((name) =>
    disk.entries(join(own, name)).map((entry) => join(own, name, entry)),
  )
  return [own, ...inside.filter(holdsManifest)]
}

/** Judges a script of the project's manifest. Undefined when there is none of that name. */
export function projectScript(name: string, args: string[], call: Call): Verdict | undefined {
  const { state, context } = call
  const unread = ask('runs a project script this task cannot read in advance')
  // In these cases the manifest that will be used, or the shell that runs it, is not known here.
  if (state.cwdUnknown || has(call.args, ...FOLDER_OPTIONS, '--script-shell')) return unread
  if (state.depth >= DEPTH_MAX) return ask('is nested too deeply to check')
  const verdicts = scriptFolders(call).flatMap((folder) => {
    const manifest = join(folder, 'package.json')
    // The text on disk would not be what runs later, so it is not read.
    if (context.disk.isRewritten(manifest)) return unread
    const text = context.disk.read(manifest)
    const scripts = (text && asObject(asObject(parseJson(text))?.scripts)) || {}
    // Hooks alone do not count: without the script itself, a "pre" or "post" entry is ignored.
    if (typeof scripts[name] !== 'string') return []
    return [`pre${name}`, name, `post${name}`].flatMap((each) => {
      const body = scripts[each]
      if (typeof body !== 'string') return []
      // Extra arguments reach the script but not its hooks. For "npm test -- --watch" and the
      // script "vitest", the text judged is "vitest --watch", with each argument quoted to stay
      // one word.
      const passed = each === name ? args.filter((arg) => arg !== '--').map(quoteArg) : []
      const verdict = call.script([body, ...passed].join(' '), { project: true, cwd: folder })
      return verdict.verdict === 'allow'
        ? verdict
        : { ...verdict, reason: `${verdict.reason} (through the "${each}" script)` }
    })
  })
  return verdicts.length > 0 ? worst(...verdicts, runsOwnWrites(call)) : undefined
}
