import { stat } from 'node:fs/promises'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { boundText } from '../../../desktop/toolchain/output/bound-output.ts'
import { ripgrepArgv } from '../../../projects/files/search/ripgrep.ts'
import { leftOutLine, nodeSearch } from '../../../projects/files/search/search-files.ts'
import { type SearchSpec, typedSearchSpec } from '../../../projects/files/search/search-spec.ts'
import type { WorkerSetting } from '../../contract/worker-setting.ts'
import type { ToolCall, WorkerTool } from '../../contract/worker-tool.ts'
import type { ProjectPaths } from './project-paths.ts'

const NO_MATCH = /^Exit 1:\s*$|\(exit 1\):\s*$/
/** ripgrep can't run here, or this release of it lacks a file type. The other search takes over. */
const CANNOT_RUN = /ENOENT|EACCES|could not start|Bad CPU type|unrecognized file type|PCRE2 is not available/

export type SearchProject = (spec: SearchSpec, call: Pick<ToolCall, 'signal'>) => Promise<string>

interface SearchDeps {
  setting: Pick<WorkerSetting, 'root' | 'run'>
  paths: ProjectPaths
  /** The path of the program, if there is one. */
  searchBinary(): string | undefined
  /** The folders of the project that the user blocked, relative to it. */
  blockedFolders(): readonly string[]
}

/** "?" stands for any character, so that none of the name has a meaning in the glob. */
const excluding = (folder: string): string => `!/${folder.replace(/[*?[\]{}\\,]/g, '?')}`

/** Searches the worker's folder, with ripgrep where it can run. */
export function createSearchProject({
  setting,
  paths,
  searchBinary: ripgrep,
  blockedFolders,
}: SearchDeps): SearchProject {
  async function withRipgrep(spec: SearchSpec, signal: AbortSignal): Promise<string | undefined> {
    const program = ripgrep()
    if (!program) return undefined
    try {
      // It only reads, and the paths have been checked. The command policy doesn't know where Jarn's own copy lies.
      const output = await setting.run(program, ripgrepArgv(spec), { signal, approved: true })
      // ripgrep writes the searched folder in front of each path.
      return output.replace(/^\.\//gm, '').trimEnd()
    } catch (error) {
      signal.throwIfAborted()
      const message = messageOf(error)
      if (NO_MATCH.test(message.trim())) return ''
      if (CANNOT_RUN.test(message)) return undefined
      if (!/regex parse error/.test(message)) throw error
      throw new Error(`${message.trimEnd()}\nFor plain text, set \`fixed\`.`)
    }
  }

  return async (given, { signal }) => {
    // Both searches read a file that is named outright, whatever it is.
    const named = await Promise.all(given.paths.map((path) => paths.pathFor(path)))
    const isFile = await Promise.all(
      named.map(({ absolute }) =>
        stat(absolute).then(
          (stats) => stats.isFile(),
          () => false,
        ),
      ),
    )
    const spec: SearchSpec = {
      ...given,
      // A file that is named is searched whole.
      ...(isFile.includes(true) && { maxFileBytes: undefined }),
      paths: named.map(({ display }) => display || '.'),
      globs: [...given.globs, ...blockedFolders().map(excluding)],
    }
    const deps = { signal, isHidden: paths.isHidden }
    const found = await withRipgrep(spec, signal)
    if (found === undefined) return boundText(await nodeSearch(setting.root, spec, deps))
    const leftOut = spec.maxFileBytes && (await leftOutLine(setting.root, spec, deps))
    return [found || 'No matches.', leftOut].filter(Boolean).join('\n')
  }
}

const isSearch = (input: Parameters<typeof typedSearchSpec>[0]): boolean => {
  try {
    return Boolean(typedSearchSpec(input))
  } catch {
    return false
  }
}

export const createSearchTool = (search: SearchProject): WorkerTool => ({
  isReadOnly: isSearch,
  run: async (input, call) => search(typedSearchSpec(input), call),
})
