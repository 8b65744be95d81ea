/*
 * Draws a settings dialog with one row for each entry of CONNECTORS. Gmail's row takes its state
 * from the `gmailConnected` prop and the others take theirs from the list, so the demo can connect
 * Gmail while it runs.
 */
import { X } from 'lucide-react'
import { ConnectorMark } from '../../../shared/icons/marks/connector-mark.tsx'
import styles from './connectors-dialog.module.css'
import { CONNECTORS, TABS } from './texts.ts'

/**
 * Skips the first tab and takes the second, which is both marked in the navigation and used as the
 * heading.
 */
const [, SELECTED_TAB] = TABS

export const ConnectorsDialog = ({ gmailConnected }: { gmailConnected: boolean }) => (
  <div className={styles.dim}>
    <div className={styles.dialog} data-anchor="gpt-settings-modal">
      <nav>
        {TABS.map((tab) => (
          <span key={tab} data-selected={tab === SELECTED_TAB || undefined}>
            {tab}
          </span>
        ))}
      </nav>
      <section>
        <h2>
          {SELECTED_TAB}
          <X size={18} />
        </h2>
        <p>Let ChatGPT use your apps to search, reference and act on your behalf.</p>
        <ul>
          {CONNECTORS.map(({ icon, name, about, connected }) => {
            // The name decides both the live state and the anchor that ChatGPTDemo acts on, so
            // renaming the entry would lose the two together.
            const isGmail = name === 'Gmail'
            const isConnected = isGmail ? gmailConnected : connected
            return (
              <li key={name}>
                <ConnectorMark icon={icon} name={name} />
                <div>
                  <strong>{name}</strong>
                  {about}
                </div>
                <b
                  data-connected={isConnected || undefined}
                  data-anchor={isGmail ? 'gpt-gmail-connect' : undefined}
                >
                  {isConnected ? 'Connected' : 'Connect'}
                </b>
              </li>
            )
          })}
        </ul>
      </section>
    </div>
  </div>
)
