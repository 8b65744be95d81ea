import { SYMPTOMS } from '../../../../shared/loop/plan/tools/projects.ts'
import { isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { BuildError } from '../../../projects/debugging/build-errors/build-error.ts'
import type { Debugging } from '../../../projects/debugging/debugging.ts'
import type { DebugEvidence } from '../../../projects/debugging/evidence/evidence.ts'
import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import type { Home } from '../files/paths/home.ts'
import type { ProjectOperations } from './operation.ts'
import { outsideText } from './outside-text.ts'

const LINES_AROUND = 4
const FILES_MAX = 8

function placeOf({ file, line }: BuildError): string {
  const at = line === undefined ? '' : `, line ${line}`
  return file ? ` (${file}${at})` : ''
}

/** The parts of the evidence as sentences, without those that found nothing. */
function sentencesOf({ site, build, deploy, env, whatChanged }: DebugEvidence): string[] {
  const parts = Object.entries({ site, build, deploy, env, 'last changes': whatChanged })
  const failures = parts.flatMap(([name, part]) =>
    part && 'error' in part && part.error ? `The ${name} could not be read: ${part.error}` : [],
  )
  const lines: (string | false | undefined)[] = [...failures]
  if (build && !('error' in build)) {
    const { ok, command, firstError, logFile, note } = build
    lines.push(
      command && `${command} ${ok ? 'passes' : 'fails'}.`,
      firstError &&
        `The first error${logFile ? ` in ${logFile}` : ''}${placeOf(firstError)}: ${firstError.message}`,
      note,
    )
  }
  if (site && 'url' in site) {
    const { url, reachable, httpStatus, note } = site
    lines.push(
      !reachable && httpStatus !== undefined && `${url} answers with the status ${httpStatus}.`,
      note && `${url}: ${note}`,
    )
  }
  if (deploy && !('error' in deploy)) {
    const { provider, state, firstError, hasActions, note } = deploy
    lines.push(
      state === 'error' && provider === 'github-actions' && 'A recent run of GitHub Actions failed.',
      state &&
        provider !== 'github-actions' &&
        `The last deployment (${provider}) ${state === 'error' ? 'failed' : `is ${state}`}.`,
      firstError && `Its log says: ${firstError}`,
      note,
      hasActions && 'The project also has workflows of GitHub Actions.',
    )
  }
  if (env && 'missingKeys' in env && env.missingKeys.length > 0)
    lines.push(env.note, `Missing: ${env.missingKeys.join(', ')}`)
  if (whatChanged && 'commits' in whatChanged && whatChanged.ok) {
    const { branch, dirtyFiles, commits, changedFiles } = whatChanged
    const recent = commits.slice(0, 3).map(({ sha, subject }) => `${sha.slice(0, 7)} ${subject}`)
    lines.push(
      `It is on ${branch || 'no branch'} with ${countOf(dirtyFiles, 'uncommitted file')}.`,
      recent.length > 0 && `The last commits: ${recent.join('; ')}`,
      changedFiles.length > 0 && `They changed ${changedFiles.slice(0, FILES_MAX).join(', ')}`,
    )
  }
  return lines.flatMap((line) => line || [])
}

interface DebugDeps {
  debugging: Debugging
  readLocalSources: ProjectKnowledge['readLocalSources']
}

/** Says why a project is broken, and repairs imports of missing files. */
export function debugOperations({ debugging, readLocalSources }: DebugDeps, home: Home): ProjectOperations {
  const { importFixes } = debugging

  /** The lines of the source around an error. */
  async function sourceAt(folder: string, { file, line }: BuildError): Promise<string> {
    if (!file || line === undefined) return ''
    const { files } = await readLocalSources({ paths: [file], projectPath: folder })
    const lines = files[0]?.text.split('\n') ?? []
    return lines.slice(Math.max(0, line - 1 - LINES_AROUND), line + LINES_AROUND).join('\n')
  }

  return {
    debug: {
      async run({ folder, step }) {
        const { symptom } = step.input
        const evidence = await debugging.explain(folder, isOneOf(SYMPTOMS, symptom) ? symptom : 'other')
        const { build } = evidence
        const error = build && 'firstError' in build ? build.firstError : undefined
        const source = error && (await sourceAt(folder, error))
        const repair =
          error?.kind === 'missing-file' && 'The action fix_import can repair this, and undo it later.'
        const found = [...sentencesOf(evidence), source && `The source there:\n${source}`].filter(Boolean)
        if (found.length === 0) return { ok: true, out: 'Nothing is known that explains it.' }
        // A build prints what its packages write, and a site what anybody wrote there.
        const text = outsideText('project', found.join('\n'))
        return { ok: true, out: [text, repair].filter(Boolean).join('\n') }
      },
    },
    fix_import: {
      question: ({ folder }) =>
        `Repair the imports of missing files in ${home.tilde(folder)}? I may add files or remove unused imports, and you can undo it.`,
      async run({ folder }) {
        const fix = await importFixes.fix(folder)
        if (!fix.ok) return { ok: false, error: fix.reason, out: fix.note }
        const done = fix.changes.map(({ detail }) => detail).join('; ')
        return {
          ok: true,
          out: `The build passes again: ${done}. To undo it, use undo_fix with the fix ${fix.id}.`,
        }
      },
    },
    undo_fix: {
      question: ({ folder }) => `Undo the repair of the imports in ${home.tilde(folder)}?`,
      async run({ folder, step }) {
        const undone = importFixes.undo(folder, textOr(step.input.fix, ''))
        return undone.ok
          ? { ok: true, out: `Restored: ${undone.restored.join(', ')}` }
          : { ok: false, error: 'not_undone', out: undone.note }
      },
    },
  }
}
