/*
 * Draws the window of a chat assistant from props alone. The sidebar stays the same while `view`
 * picks the main area: Thread for the task, and Home for both other values, with ConnectorsDialog
 * added for `connectors`. Home and Thread each render a Composer, so the `gpt-composer` anchor is
 * there in all three views, on one element at a time.
 */
import { ChevronDown, Clock, Ellipsis, Folder, Images, Search, Sparkle, SquarePen } from 'lucide-react'
import { ConnectorMark } from '../../../shared/icons/marks/connector-mark.tsx'
import { DemoWindow } from '../shared/demo-window.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import styles from './chat-mock.module.css'
import { Composer } from './composer.tsx'
import { ConnectorsDialog } from './connectors-dialog.tsx'
import { CHATS, CHIPS, NAV, REPLY } from './texts.ts'

/**
 * Paired with NAV by index, so SquarePen goes with New chat and Folder with Projects. Reordering
 * one list means reordering the other.
 */
const NAV_ICONS = [SquarePen, Search, Images, Folder]

interface ChatMockProps {
  view: 'home' | 'connectors' | 'task'
  composerText?: string
  /**
   * Goes only to the dialog, so it has no effect in the other views.
   */
  gmailConnected?: boolean
  /** The user's message in the task view. */
  userMessage?: string
  /** Whether the reply has come in. */
  showReply?: boolean
  /** Jarn is working in the window. */
  active?: boolean
}

const Sidebar = () => (
  <aside className={styles.sidebar}>
    <WindowControls side="start" />
    <ul>
      {NAV.map((label, i) => {
        // The `!` silences the type checker about a missing icon. A fifth NAV label without a
        // fifth icon would give undefined here, and rendering it would throw.
        const Icon = NAV_ICONS[i]!
        return (
          <li key={label}>
            <Icon size={16} />
            {label}
          </li>
        )
      })}
    </ul>
    <h3>Chats</h3>
    <ul>
      {CHATS.map((title) => (
        <li key={title}>{title}</li>
      ))}
    </ul>
    <footer>
      <b>RM</b>
      <span>
        Robin Maier
        <small>Plus</small>
      </span>
    </footer>
  </aside>
)

function Home({ text, caret }: { text: string; caret: boolean }) {
  // Undefined rather than false, because React writes a false `data-` value as the text "false",
  // and a selector that tests for the attribute would still match.
  const isHidden = text !== '' || undefined
  return (
    <div className={styles.home}>
      <h1 data-hidden={isHidden}>What can I help with?</h1>
      <Composer text={text} caret={caret} />
      <div className={styles.chips} data-hidden={isHidden}>
        {CHIPS.map((chip) => (
          <span key={chip}>{chip}</span>
        ))}
      </div>
      <p className={styles.fine}>ChatGPT can make mistakes. Check important info.</p>
    </div>
  )
}

const TaskCard = () => (
  <div className={styles.task} data-anchor="gpt-task-card">
    <Clock size={22} />
    <div>
      <strong>Morning inbox briefing</strong>
      <span>Every weekday at 8:00 AM</span>
      <span className={styles.source}>
        <ConnectorMark icon="gmail" name="Gmail" />
        Gmail
      </span>
      <small>Next run: Wed, Oct 8 at 8:00 AM</small>
    </div>
    <Ellipsis size={18} />
    <b>Edit</b>
  </div>
)

/**
 * The reply and its task card are in the tree from the start and only get marked as shown. Until
 * then `aria-hidden` keeps them from screen readers. An empty `userMessage` leaves out the bubble.
 */
const Thread = ({ userMessage, showReply }: { userMessage: string; showReply: boolean }) => (
  <div className={styles.thread}>
    <div className={styles.messages}>
      {userMessage && <p className={styles.bubble}>{userMessage}</p>}
      <div className={styles.reply} data-shown={showReply || undefined} aria-hidden={!showReply}>
        <Sparkle size={22} />
        <div>
          <p>{REPLY}</p>
          <TaskCard />
        </div>
      </div>
    </div>
    <Composer text="" caret={false} />
  </div>
)

/** The drawn window of a chat assistant. */
export function ChatGPTMock({
  view,
  composerText = '',
  gmailConnected = false,
  userMessage = '',
  showReply = false,
  active,
}: ChatMockProps) {
  // The composer gets its text only in the home view. With the dialog open it falls back to its
  // placeholder, even if `composerText` is still set.
  const isHome = view === 'home'
  return (
    <DemoWindow width={1040} height={650} active={active} className={styles.chat}>
      <Sidebar />
      <main data-view={view}>
        <header>
          ChatGPT 5 <ChevronDown size={16} />
          <Ellipsis size={20} />
          <WindowControls side="end" />
        </header>
        {view === 'task' ? (
          <Thread userMessage={userMessage} showReply={showReply} />
        ) : (
          <Home text={isHome ? composerText : ''} caret={isHome && composerText !== ''} />
        )}
      </main>
      {view === 'connectors' && <ConnectorsDialog gmailConnected={gmailConnected} />}
    </DemoWindow>
  )
}
