/*
 * Renders one project of the list as a single wide button with its logo, host, stage, open
 * problems, next step and stack. Stack tools without a logo of their own are left out, both those
 * of kind none and those that would need the project's folder for a picture.
 */
import { BareButton } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { ChevronRightIcon } from '../../rows/icons.tsx'
import type { ProjectCard } from '../model/records.ts'
import styles from './overview.module.css'
import { ToolMark } from './tool-mark.tsx'

interface ProjectRowProps {
  card: ProjectCard
  /** It is the project that the user works on now. */
  isActive: boolean
  /**
   * Takes no key, so the parent binds the project before it passes this on.
   */
  onOpen(): void
}

export function ProjectRow({ card, isActive, onOpen }: ProjectRowProps) {
  // The live mark needs exactly true, so an unknown value counts as not live. A project without a
  // host shows "Planned" in its place if it is planned. The warning appears from a count of one.
  const { name, mark, domainHost, provenance, stageLabel, live, stack, nextTitle, attention } = card
  return (
    <li>
      <BareButton className={styles.project} aria-current={isActive || undefined} onClick={onOpen}>
        <ToolMark logo={mark} label={name} size={24} />
        <span className={styles.projectName}>
          <strong className={text.oneLine} title={name}>
            {name}
          </strong>
          <small className={text.oneLine}>{domainHost || (provenance === 'planned' && 'Planned')}</small>
        </span>
        <small className={styles.stage} data-live={live === true}>
          {stageLabel}
        </small>
        <span className={styles.nextStep}>
          {attention > 0 && (
            <b role="img" aria-label={`${attention} to fix`}>
              ⚠ {attention}
            </b>
          )}
          <span className={text.oneLine}>{nextTitle}</span>
        </span>
        <span className={styles.stack}>
          {stack
            .filter(({ logo }) => logo.kind !== 'none' && logo.kind !== 'project')
            .map((tool) => (
              <span key={tool.id} title={tool.name}>
                <ToolMark logo={tool.logo} label={tool.name} size={16} />
              </span>
            ))}
        </span>
        <ChevronRightIcon />
      </BareButton>
    </li>
  )
}
