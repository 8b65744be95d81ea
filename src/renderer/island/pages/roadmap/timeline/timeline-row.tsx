/*
 * Draws one timeline entry as a list item: who acted, what was done, a chip for what was touched,
 * the day, and the buttons that apply. The wording and the tool come from detectTargetChip, and
 * the category picks the actor. The row holds no state; running or marking a suggestion is handed
 * to the callbacks, while a report is opened directly through window.jarn.
 */
import { Code, Database, FileText, Lightbulb, type LucideIcon, SquareTerminal } from 'lucide-react'
import { capitalised } from '../../../../../shared/util/words.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { logoForTool } from '../model/tool-logos.ts'
import { ToolMark } from '../overview/tool-mark.tsx'
import { ActorGlyph } from './actor-glyph.tsx'
import type { TimelineEntry } from './entries.ts'
import { detectTargetChip } from './sentence.ts'
import styles from './timeline.module.css'
import type { TimelineTool } from './tools.ts'

/**
 * The kind 'named' is left out on purpose of the lookup below: a missing icon is what makes
 * ToolIcon show a logo instead.
 */
const ICONS: Partial<Record<TimelineTool['kind'], LucideIcon>> = {
  sql: Database,
  terminal: SquareTerminal,
  report: FileText,
  decision: Lightbulb,
  code: Code,
}

function ToolIcon({ tool }: { tool: TimelineTool }) {
  const Glyph = ICONS[tool.kind]
  if (Glyph) return <Glyph size={12} aria-hidden="true" />
  // Reached for the kind 'named', for which detectTool sets a name. A new kind without an icon
  // would also need one.
  return <ToolMark logo={logoForTool(tool.name!)} label={tool.name!} size={14} />
}

/**
 * A milestone has no actor, so its sentence starts with the prefix, which is then capitalised.
 */
const ACTORS = {
  cto: { kind: 'cto', name: 'CTO' },
  work: { kind: 'jarn', name: 'Jarn' },
  report: { kind: 'jarn', name: 'Jarn' },
  milestone: { kind: 'other', name: '' },
} as const

interface TimelineRowProps {
  entry: TimelineEntry
  dayFormat: Intl.DateTimeFormat
  /** Hands the suggestion to Jarn. */
  onRun(): unknown
  /**
   * After 'done' the suggestion shows as decided, while 'dropped' makes classifyAction hide it.
   */
  onMark(status: 'done' | 'dropped'): unknown
}

export function TimelineRow({ entry, dayFormat, onRun, onMark }: TimelineRowProps) {
  // A question takes the place of the summary when both are there. A timestamp of 0 means an
  // unknown time and shows no date, rather than a day in 1970.
  const { category, status, summary, question, tryAsk, tryLabel, timestamp, reportPath } = entry
  const { tool, prefix, label } = detectTargetChip(entry)
  const actor = ACTORS[category]
  // Decided suggestions lose their buttons. An open one without an ask can still be decided or
  // dismissed, but not run.
  const isSuggestion = category === 'cto' && status === 'open'
  return (
    <li className={styles.entry} data-entry>
      <p className={styles.sentence}>
        <ActorGlyph kind={actor.kind} />
        <span>
          {actor.name ? (
            <>
              <strong>{actor.name}</strong> {prefix}
            </>
          ) : (
            capitalised(prefix)
          )}{' '}
          <span className={styles.chip}>
            <ToolIcon tool={tool} />
            {label}
          </span>
        </span>
        {timestamp > 0 && (
          <time dateTime={new Date(timestamp).toISOString()}>{dayFormat.format(timestamp)}</time>
        )}
      </p>
      {(question || summary) && <p className={text.note}>{question || summary}</p>}
      {(isSuggestion || reportPath) && (
        <div className={styles.actions}>
          {isSuggestion && (
            <>
              {tryAsk && (
                <Button small onClick={onRun}>
                  {tryLabel}
                </Button>
              )}
              <Button small tone="plain" onClick={() => onMark('done')}>
                Decided
              </Button>
              <Button small tone="plain" onClick={() => onMark('dropped')}>
                Dismiss
              </Button>
            </>
          )}
          {reportPath && (
            <Button small onClick={() => window.jarn.openResultArtifact(reportPath)}>
              Open
            </Button>
          )}
        </div>
      )}
    </li>
  )
}
