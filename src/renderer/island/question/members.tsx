import { useAppIcon } from '../../shared/icons/app-icon.ts'
import { Picture } from '../../shared/icons/picture.tsx'
import styles from './question.module.css'

/**
 * Blanks are dropped before this limit applies, so an empty entry takes up no place. The ninth
 * name and later ones are not shown.
 */
const MAX_QUESTION_MEMBERS = 8

/**
 * The fallback letter is taken by code point, so a name that begins with an emoji does not yield
 * half a surrogate pair.
 */
function MemberTile({ name }: { name: string }) {
  return (
    <span role="img" className={styles.member} title={name} aria-label={name}>
      <Picture src={useAppIcon(name)} size={28} fallback={<b>{[...name][0]?.toUpperCase()}</b>} />
    </span>
  )
}

/** The apps that a question is about. */
export function QuestionMembers({ members }: { members: string[] }) {
  const names = members
    .map((name) => name.trim())
    .filter(Boolean)
    .slice(0, MAX_QUESTION_MEMBERS)
  // Without names, not even the labelled group is rendered.
  if (names.length === 0) return null
  return (
    <fieldset className={styles.members} aria-label="Apps in this workspace">
      {names.map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a name may occur twice
        <MemberTile key={`${index} ${name}`} name={name} />
      ))}
    </fieldset>
  )
}
