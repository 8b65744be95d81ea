/*
 * Draws a contact card: a head with avatar, role, company and location, then a row for each
 * contact field that the embed fills. The rows share one `useCopyButtons`, so a successful copy in
 * one row takes the "Copied" mark away from another.
 */
import { AtSign, Mail, Phone } from 'lucide-react'
import { joined } from '../visuals/labels.ts'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton, useCopyButtons } from './parts/actions.tsx'
import { Avatar, Head } from './parts/head.tsx'

/**
 * Sets the order of the rows. The name is both the embed's property and the start of the copy
 * notice; the notices must differ, because `useCopyButtons` tells its buttons apart by them.
 */
const FIELDS = [
  ['email', Mail],
  ['phone', Phone],
  ['handle', AtSign],
] as const

export function ContactMiniApp({ embed, actions }: MiniAppProps<'contact'>) {
  const { name, role, company, location } = embed
  const copyButton = useCopyButtons(actions)
  return (
    <>
      <Head lead={<Avatar name={name} large />} title={name} lines={[joined(role, company), location]}>
        <OpenButton url={embed.url} actions={actions}>
          Profile
        </OpenButton>
      </Head>
      <ul className={styles.details}>
        {FIELDS.map(
          ([field, Glyph]) =>
            embed[field] && (
              <li key={field} className={kit.line}>
                <Glyph size={13} aria-hidden="true" />
                <span className={kit.grow}>{embed[field]}</span>
                {copyButton(embed[field], `${field} copied`)}
              </li>
            ),
        )}
      </ul>
    </>
  )
}
