/*
 * Draws an email card with sender, subject, a preview that can be expanded, attachments and a copy
 * button. Reply hands the embed's prompt to `onAsk` and Open hands its address to `onOpenUrl`, so
 * the card itself sends nothing. Whether the preview is expanded is the one state that the card
 * declares itself.
 */
import { useState } from 'react'
import { PaperclipIcon } from '../../shared/icons/line-icons.tsx'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton, useCopyButtons } from './parts/actions.tsx'
import { Avatar, Head } from './parts/head.tsx'

/**
 * Attachment names serve as React keys, so repeats are removed first: `a.pdf`, `a.pdf`, `b.pdf`
 * gives two pills. Without a list, `new Set(undefined)` is empty and no pill is drawn.
 */
export function EmailMiniApp({ embed, actions }: MiniAppProps<'email'>) {
  const { from, fromEmail = 'Email', to, time, unread, subject, preview, attachments, replyPrompt } = embed
  // Changes just `aria-expanded`; the whole preview text is rendered either way, so any clipping
  // is up to the styles.
  const [expanded, setExpanded] = useState(false)
  const copyButton = useCopyButtons(actions)
  // Reply needs both a prompt and a handler. Held in a constant, the checked handler keeps its
  // narrowed type inside the click callback.
  const { onAsk } = actions
  const sender = (
    <>
      {from} <small className={styles.beside}>{time}</small>
    </>
  )
  return (
    <>
      <Head
        lead={<Avatar name={from} unread={unread} />}
        title={sender}
        lines={[to ? `To: ${to}` : fromEmail]}
      >
        {replyPrompt && onAsk && (
          <Button small title={replyPrompt} onClick={() => onAsk(replyPrompt, 'Reply')}>
            Reply
          </Button>
        )}
        <OpenButton url={embed.actionUrl} actions={actions}>
          Open
        </OpenButton>
      </Head>
      <div>
        <strong>{subject}</strong>
        {preview && (
          <BareButton
            className={styles.preview}
            title="Click to expand or collapse"
            aria-expanded={expanded}
            onClick={() => setExpanded(!expanded)}
          >
            <span>{preview}</span>
          </BareButton>
        )}
      </div>
      <div className={kit.wrap}>
        {[...new Set(attachments)].map((name) => (
          <Pill key={name}>
            <PaperclipIcon className={styles.mark} /> {name}
          </Pill>
        ))}
        <span className={kit.grow} />
        {copyButton(`${subject}\n\n${preview}`, 'Email copied')}
      </div>
    </>
  )
}
