/*
 * Lists the copies of a project as radio buttons and reports a pick to the parent by its index in
 * copies. The component keeps no selection itself, so the parent has to pass the pick back as
 * selected.
 */
import { Radio, RadioGroup } from '../../../../ui/kit/choices/radio-group.tsx'
import text from '../../../controls/text.module.css'
import { ProfileSection } from '../../rows/section.tsx'
import type { ProjectCopy } from '../model/records.ts'
import { ToolMark } from '../overview/tool-mark.tsx'
import styles from './details.module.css'

interface CopiesListProps {
  copies: readonly ProjectCopy[]
  /** The index of the copy that the user has picked here. */
  selected: number | null
  onSelect(index: number): void
}

const isLovable = ({ tool }: ProjectCopy) => /\blovable\b/i.test(tool.name)

/** The places in which the project exists, and the one that the user edits. */
export function CopiesList({ copies, selected, onSelect }: CopiesListProps) {
  // The user's pick goes first. Index 0 is a valid pick, which is why this uses ?? and not a test
  // for truth. Without a pick the canonical copy is chosen. If none is canonical, findIndex gives
  // -1, copy is undefined and the group gets an empty value.
  const chosen = selected ?? copies.findIndex(({ canonical }) => canonical)
  const copy = copies[chosen]
  return (
    <ProfileSection title="Copies of this project">
      <RadioGroup
        className={styles.copies}
        aria-label="Which copy do you edit?"
        value={copy ? String(chosen) : ''}
        onValueChange={(index) => index && onSelect(Number(index))}
      >
        {copies.map(({ tool, location, deployedFrom }, index) => (
          <Radio key={location} value={String(index)} className={styles.copy}>
            <i aria-hidden="true" />
            <ToolMark logo={tool.logo} label={tool.name} size={18} />
            <span>
              {tool.name}
              <small>{location}</small>
            </span>
            {deployedFrom && <small>Deploys from here</small>}
          </Radio>
        ))}
      </RadioGroup>
      {copy && isLovable(copy) && (
        <p className={text.note}>You edit in Lovable. Jarn will pull before it changes anything.</p>
      )}
    </ProfileSection>
  )
}
