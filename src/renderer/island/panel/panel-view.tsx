/*
 * Puts together the open panel: the strip with the ask, attached files and chips, the tab row, at
 * most one page, the sign-in sheet and the notices. What shows follows from the view state, which
 * is changed by dispatching events; the Connections window keeps its state in a hook of its own.
 * Being signed out decides first: it takes away the tabs, pages, minimap and badge, and mounts the
 * sign-in sheet. Presses on the tab row and on the badge meet in pressTab.
 */
import { type CSSProperties, type ReactNode, useRef } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { FileTypeIcon, fileKindOf } from '../../shared/icons/file-type-icon.tsx'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import { TooltipGroup } from '../../ui/kit/popups/tooltip.tsx'
import { attentionItems } from '../activity/attention.ts'
import { LivePage } from '../activity/live-page.tsx'
import { AgentMinimapView } from '../activity/minimap/agent-minimap.tsx'
import { stripColumns } from '../activity/minimap/columns.ts'
import type { LiveWork } from '../activity/use-live-work.ts'
import { NoticeLine } from '../controls/notice.tsx'
import { usePixelSnap } from '../controls/pixel-snap.ts'
import { StripRow } from '../controls/strip.tsx'
import text from '../controls/text.module.css'
import { useTourWork } from '../pages/tour-samples/use-tour-work.ts'
import type { ViewEvent, ViewState } from '../shell/view-state.ts'
import { AgentBadge } from './agent-badge.tsx'
import { AskField } from './ask-field.tsx'
import { DashboardPagesInner, type PanelPages } from './dashboard-pages.tsx'
import { DevChip } from './dev-chip.tsx'
import styles from './panel.module.css'
import { ScopeLine } from './scope-line.tsx'
import { SignInSheet } from './sign-in-sheet.tsx'
import { TabRow } from './tab-row.tsx'
import { LIVE_TAB, PANEL_TABS } from './tabs.ts'
import type { useAskDraft } from './use-ask-draft.ts'
import { useConnectionsWindow } from './use-connections-window.ts'
import { useSlabMeasures } from './use-slab-measures.ts'
import { useSteadyHeight } from './use-steady-height.ts'

/**
 * Used when the safe area gives no page height: a screen 1000 pixels high gives pages of 550.
 */
const PAGE_SHARE_OF_SCREEN = 0.55

interface PanelViewProps {
  view: ViewState
  /** The pointer is on the island. */
  hovered: boolean
  /**
   * The tab row leaves out a tab whose id is missing here, except for the live tab and
   * Connections, which are not drawn from this record.
   */
  pages: PanelPages
  ask: ReturnType<typeof useAskDraft>
  work: LiveWork
  /**
   * Left out while the sign-in sheet is open.
   */
  chips: ReactNode
  dispatch(event: ViewEvent): void
  addNotice(line: string): void
  onClose(): void
  /** Receives the slab's height, and 0 when the panel goes. */
  onSize(height: number): void
}

export function PanelView({
  view,
  hovered,
  pages,
  ask,
  work: ownWork,
  chips,
  dispatch,
  addNotice,
  onClose,
  onSize,
}: PanelViewProps) {
  const { tab, tour, safeArea } = view
  const { attachedFiles = [] } = view.mirror
  const slab = useRef<HTMLElement>(null)
  const extras = useSteadyHeight(hovered)
  const connections = useConnectionsWindow()
  // The badge, the minimap and the live page all read this value and not ownWork, so they agree
  // with each other during the tour as well.
  const work = useTourWork(ownWork)
  useSlabMeasures(slab, onSize)

  // signedIn is null until it is known, and null does not count as signed out; otherwise the
  // sign-in button could flash at a user who has a session. The tour's demo shows the panel as if
  // signed in.
  const signedOut = view.signedIn === false && !view.tourDemo
  // Opens the sign-in sheet. The sheet itself is mounted for as long as signedOut holds, so
  // closing it does not break off a sign-in.
  const signingIn = signedOut && view.signInWanted
  // The row must stay while a tab is open, even when the pointer has left: a second press on that
  // tab is what closes its page.
  const tabsWanted =
    hovered || view.inUse || view.expanded || tab !== null || tour !== null || connections.open
  const tabsShown = tabsWanted && !signedOut
  // The icons of the tab row enter the slab only when the row shows, hence tabsShown is handed
  // over.
  usePixelSnap(slab, '[data-tour] svg', [tabsShown])
  const pageHeight = safeArea.fit?.maxPageH ?? screen.height * PAGE_SHARE_OF_SCREEN

  // Connections is a window and not a page: its press toggles the window and sets the tab to null.
  // Any other press closes that window. With "today" open, pressing "today" gives null and
  // pressing "history" gives "history".
  function pressTab(id: string): void {
    connections.setShown(id === 'connections' && !connections.open)
    dispatch({ kind: 'tab', tab: id === 'connections' || id === tab ? null : id })
  }

  // Fills the middle of the strip. While signedIn is null, an empty box with the field's class
  // holds the place. Each branch without AskField unmounts it, which ends a running dictation and
  // leaves its words in the draft.
  function askSlot(): ReactNode {
    if (view.signedIn === null) return <div className={styles.ask} />
    if (signingIn) return <h1 className={styles.heading}>Sign in to Jarn</h1>
    // An island that only made room for another app comes back as it was.
    const closed = view.presence === 'hidden' && !view.preserveView
    if (!signedOut) return <AskField {...ask} tour={tour} autoFocus={view.composingReply} closed={closed} />
    function openSignIn(): void {
      dispatch({ kind: 'compose' })
      void window.jarnIsland.nudgeFocus(true)
    }
    return (
      <Button className={styles.signInButton} onClick={openSignIn}>
        Sign in to get started
      </Button>
    )
  }

  // Goes through pressTab like the tab row, so pressing the badge while the live page is open
  // closes that page.
  const trail = (
    <>
      {!signedOut && (
        <AgentBadge
          items={attentionItems(work.sessions, work.taskList.tasks)}
          open={tab === LIVE_TAB}
          onOpen={() => pressTab(LIVE_TAB)}
        />
      )}
      <IconButton small label="Close" onClick={onClose}>
        <XIcon />
      </IconButton>
    </>
  )

  return (
    <section
      ref={slab}
      className={classNames('notch-body--panel', styles.slab)}
      style={{ '--page-height': `${pageHeight}px`, maxHeight: safeArea.maxHeight } as CSSProperties}
      aria-label="Jarn"
      onPointerOver={extras.onPointerOver}
    >
      {/* Above it, the camera may cover them. */}
      <TooltipGroup side="bottom">
        <StripRow mark={<DevChip />} trail={trail}>
          {askSlot()}
        </StripRow>
      </TooltipGroup>

      <div ref={extras.ref} className={styles.extras}>
        {attachedFiles.length > 0 && (
          <ul className={styles.files} aria-label="Attached files">
            {attachedFiles.map(({ id, name }) => (
              <li key={id} title={name}>
                <FileTypeIcon kind={fileKindOf(name)} width={12} height={12} />
                <span className={text.oneLine}>{name}</span>
              </li>
            ))}
          </ul>
        )}
        {!signingIn && chips}
        {!signedOut && tab !== LIVE_TAB && (
          <AgentMinimapView
            columns={stripColumns(work.taskList.tasks)}
            onOpenWorker={(id) => dispatch({ kind: 'open live', id })}
          />
        )}
      </div>

      {tabsShown && (
        <>
          <ScopeLine />
          <TabRow
            tabs={PANEL_TABS.filter(({ id }) => [LIVE_TAB, 'connections'].includes(id) || id in pages)}
            tour={tour}
            isOn={(id) => (id === 'connections' ? connections.open : id === tab)}
            onPress={pressTab}
          />
        </>
      )}

      {!signedOut && tab === LIVE_TAB && (
        <div className={styles.sheet} inert={view.tourDemo}>
          <LivePage
            work={work}
            openId={view.liveOpenId}
            onOpen={(id) => dispatch({ kind: 'open live', id })}
            onToast={addNotice}
          />
        </div>
      )}
      {!signedOut && tab !== null && tab !== LIVE_TAB && (
        <DashboardPagesInner
          page={tab}
          signedIn={view.signedIn === true}
          pages={pages}
          onHistoryCleared={() => dispatch({ kind: 'history cleared' })}
        />
      )}

      {signedOut && (
        <SignInSheet
          open={signingIn}
          onSignedIn={(email) => addNotice(email ? `You’re signed in as ${email}.` : 'You’re signed in.')}
        />
      )}
      {/* Below all else, so that a notice moves nothing. */}
      <div className={styles.notice}>
        <NoticeLine />
      </div>
    </section>
  )
}
