import { SYMPTOMS } from '../../../../shared/loop/plan/tools/projects.ts'
import { isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { BuildError } from '../../../projects/debugging/build-errors/build-error.ts'
import type { Debugging } from '../../../projects/debugging/debugging.ts'
import type { DebugEvidence, Symptom } from '../../../projects/debugging/evidence/evidence.ts'
import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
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
  if (whatChanged && 'commits' in whatChanged && !whatChanged.ok)
    lines.push('This folder is not a git repository, so I cannot tell what changed.')
  else if (whatChanged && 'commits' in whatChanged) {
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
  hostedSubject: ProjectKnowledge['hostedSubject']
}

const symptomOf = ({ step: { input } }: ToolRunContext): Symptom =>
  isOneOf(SYMPTOMS, input.symptom) ? input.symptom : 'other'

/** A build prints what its packages write, and a site what anybody wrote there. */
const found = (lines: readonly string[]): string =>
  lines.length > 0 ? outsideText('project', lines.join('\n')) : 'Nothing is known that explains it.'

/** Says why a project is broken, and repairs imports of missing files. */
export function debugOperations(
  { debugging, readLocalSources, hostedSubject }: DebugDeps,
  home: Home,
): ProjectOperations {
  const { importFixes } = debugging

  /** The lines of the source around an error. */
  async function sourceAt(folder: string, { file, line }: BuildError): Promise<string> {
    if (!file || line === undefined) return ''
    const { files } = await readLocalSources({ paths: [file], projectPath: folder })
    const lines = files[0]?.text.split('\n') ?? []
    return lines.slice(Math.max(0, line - 1 - LINES_AROUND), line + LINES_AROUND).join('\n')
  }

  /** Placeholders of an earlier repair can be the reason for a page that shows nothing. */
  function standingFix(folder: string): string {
    const fix = importFixes.inPlaceFixStatus(folder)
    if (fix?.state !== 'intact') return ''
    return `An earlier fix_import still stands: ${fix.changes.map(({ detail }) => detail).join('; ')}.`
  }

  return {
    debug: {
      act: ({ folder }) =>
        debugging.hasBuild(folder) ? { does: 'build', at: home.placeOf(folder) } : undefined,
      async run(step) {
        const { folder } = step
        const evidence = await debugging.explain(folder, symptomOf(step), () =>
          step.beat?.({ key: '', progressed: true }),
        )
        const { build } = evidence
        const error = build && 'firstError' in build ? build.firstError : undefined
        const source = error && (await sourceAt(folder, error))
        // It changes the importing file, which an error of Node's own `require` leaves out.
        const repair =
          error?.kind === 'missing-file' &&
          error.file &&
          'The action fix_import can repair this, and undo it later.'
        const lines = [...sentencesOf(evidence), ...(source ? [`The source there:\n${source}`] : [])]
        const out = [found(lines), repair, standingFix(folder)].filter(Boolean)
        return { ok: true, out: out.join('\n') }
      },
      async runHosted(context, asked) {
        const subject = hostedSubject(asked)
        const evidence = subject && (await debugging.explainHosted(subject, symptomOf(context)))
        return evidence && { ok: true, out: found(sentencesOf(evidence)) }
      },
    },
    fix_import: {
      question: ({ folder }) =>
        `Repair the imports of missing files in ${home.tilde(folder)}? I may add files or remove unused imports, and you can undo it.`,
      async run({ folder, signal }) {
        const fix = await importFixes.applyInPlaceFix(folder, signal)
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
        const undone = importFixes.undoInPlaceFix(folder, textOr(step.input.fix, ''))
        return undone.ok
          ? { ok: true, out: `Restored: ${undone.restored.join(', ')}` }
          : { ok: false, error: 'not_undone', out: undone.note }
      },
    },
  }
}
