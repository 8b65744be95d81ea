/*
 * Shows the facts about a project as a table, one row per fact, with an optional button that
 * follows the fact's link. A click travels from the row to the grid, which opens an address, asks
 * for a folder or runs the dispatch. The text that a dispatch returns ends up in the note below
 * the table.
 */
import { useState } from 'react'
import { capitalised } from '../../../../../shared/util/words.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { ProfileSection } from '../../rows/section.tsx'
import type { FactLink, ProjectFact } from '../model/records.ts'
import styles from './overview.module.css'
import { runDispatch } from './run-dispatch.ts'
import { ToolMark } from './tool-mark.tsx'

interface FactRowProps {
  fact: ProjectFact
  onLink(link: FactLink): unknown
}

/**
 * The detail appears just for a fact that needs attention. A missing fact leaves its source cell
 * empty, since there is nothing whose origin could be told.
 */
function FactRow({ fact, onLink }: FactRowProps) {
  const { label, tool, value, detail, state, provenance, link } = fact
  return (
    <tr data-state={state}>
      <th scope="row">{label}</th>
      <td>
        <span className={styles.factValue}>
          {tool && tool.logo.kind !== 'none' && <ToolMark logo={tool.logo} label={value} size={18} />}
          <span>{value}</span>
        </span>
        {state === 'attention' && <small>{detail}</small>}
      </td>
      <td>{state !== 'missing' && capitalised(provenance)}</td>
      <td>
        {link && (
          <Button small aria-label={`${link.label} ${label.toLowerCase()}`} onClick={() => onLink(link)}>
            {link.label}
          </Button>
        )}
      </td>
    </tr>
  )
}

/** What Jarn knows of where the project lives. */
export function FactsGrid({
  facts,
  onConnectFolder,
}: {
  facts: readonly ProjectFact[]
  onConnectFolder(project: string): unknown
}) {
  // Empty while there is nothing to report. Its paragraph stays in the page even then, so that a
  // screen reader can announce a later change.
  const [note, setNote] = useState('')
  // The old note goes first, so it can't be taken for the result of this click. An address wins
  // over an action when a link has both, and other kinds of dispatch do nothing here.
  async function follow({ href, action }: FactLink): Promise<void> {
    setNote('')
    // A failure to open the address is swallowed and leaves the note empty.
    if (href) await window.jarn.openUrl(href).catch(() => {})
    else if (action?.dispatch.kind === 'folder') await onConnectFolder(action.dispatch.project)
    else if (action?.dispatch.kind === 'ask' || action?.dispatch.kind === 'connect')
      setNote(await runDispatch(action.dispatch))
  }
  return (
    <ProfileSection title="What Jarn knows">
      <table className={styles.facts} aria-label="What Jarn knows">
        <tbody>
          {facts.map((fact) => (
            <FactRow key={fact.key} fact={fact} onLink={follow} />
          ))}
        </tbody>
      </table>
      <p className={text.note} data-tone="warn" role="status">
        {note}
      </p>
    </ProfileSection>
  )
}
