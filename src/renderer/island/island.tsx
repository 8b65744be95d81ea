/*
 * Each render derives the island's mode, size and texts from one reducer state, and effects pass
 * the outcome on. The path is a loop: facts and inputs decide the mode, the mode picks a view, and
 * the view reports its height through onSize. That height feeds islandSize, whose result shapes
 * the Notch and goes to the main process through setMode. Handlers are rebuilt on each render
 * around the current view and mode, so the subscription and the timer that call them later go
 * through useEffectEvent.
 */
import { type ReactNode, useCallback, useEffect, useEffectEvent, useReducer, useState } from 'react'
import { AT_WORK_NOTICE } from '../../shared/island/at-work-notice.ts'
import type { IslandMode } from '../../shared/island/sizes.ts'
import { useLiveWork } from './activity/use-live-work.ts'
import { answerFacts, answerTitle, answerWidth } from './answer/answer-facts.ts'
import { AnswerMode } from './answer/answer-mode.tsx'
import { NotchJarn } from './character/notch-jarn.tsx'
import { NextActionChip, PausedChip } from './chips/status-chips.tsx'
import { NoticeContext } from './controls/notice.tsx'
import { createPageDataSource, PageDataContext } from './pages/page-data.ts'
import { TourDemoContext } from './pages/tour-samples/tour-demo.ts'
import { AskField } from './panel/ask-field.tsx'
import { PANEL_PAGES, type PanelPages } from './panel/dashboard-pages.tsx'
import { PanelView } from './panel/panel-view.tsx'
import { useAskDraft } from './panel/use-ask-draft.ts'
import { usePanelChips } from './panel/use-panel-chips.tsx'
import { PermissionView } from './permission/permission-view.tsx'
import { QuestionView } from './question/question-view.tsx'
import { WriteConfirmView } from './question/write-confirm-view.tsx'
import { followIsland } from './shell/follow.ts'
import { createHandlers } from './shell/handlers.ts'
import { pickIslandMode } from './shell/mode-choice.ts'
import { modeInputsOf } from './shell/mode-inputs.ts'
import { Notch } from './shell/notch.tsx'
import { sessionPeekYields, taskOfPeek } from './shell/session-peek.ts'
import { islandSize } from './shell/sizes.ts'
import { shouldAutoDismissStrayReply, strayReplyAutoDismissMs } from './shell/stray-reply.ts'
import { useKeyboard } from './shell/use-keyboard.ts'
import { useNotices } from './shell/use-notices.ts'
import { usePillHover } from './shell/use-pill-hover.ts'
import { INITIAL_VIEW, nextView } from './shell/view-state.ts'
import { ListeningBar } from './voice/listening-bar.tsx'
import { playPttSound } from './voice/ptt-sound.ts'
import { RealtimeView } from './voice/realtime-view.tsx'
import { sayTourLines } from './voice/tour-voice.ts'
import { WorkingView } from './working/working-view.tsx'

/** Mirrors the main process's state, shows the view of the current mode and reports its size. */
export function Island({ pages = PANEL_PAGES }: { pages?: PanelPages }) {
  const [view, dispatch] = useReducer(nextView, INITIAL_VIEW)
  // Heights are kept per mode. A mode that has not reported yet reads as undefined, and one that
  // comes back starts from its last known height.
  const [measured, setMeasured] = useState<Partial<Record<IslandMode, number>>>({})
  const [chipsHeight, setChipsHeight] = useState(0)
  // The lazy initialiser keeps one source across renders, so the context value stays the same
  // object and does not by itself re-render its readers.
  const [pageData] = useState(() => createPageDataSource(window))
  const { mirror, safeArea, presence } = view
  const [pillHovered, setPillHovered] = usePillHover(presence)

  // The order matters: the inputs are built from the facts, and the mode from the inputs.
  const facts = answerFacts(mirror)
  const inputs = modeInputsOf(view, facts)
  const mode = pickIslandMode(inputs)
  const speaking = Boolean(mirror.speaking || mirror.voiceTalking)

  const { notice, addNotice } = useNotices(presence === 'shown')
  // The at-work notice stops counting once nothing is active, even if the hook still holds it.
  const isOver = notice === AT_WORK_NOTICE && !mirror.active
  // The first non-empty text wins. With voiceNotice '' and systemPrompt 'Hi' the line is 'Hi',
  // because || skips empty strings as well as null.
  const line = mirror.voiceNotice || mirror.systemPrompt || (isOver ? undefined : notice)
  const work = useLiveWork()
  const { ordinaryAnswer } = facts
  const handlers = createHandlers({ view, mode, ordinaryAnswer, dispatch, addNotice })
  const close = () => void handlers.closeNotch()
  // The draft lives here, above the views, so the panel, the working field and the answer share it
  // and typed text survives a change of mode.
  const ask = useAskDraft(handlers.sendTypedAsk, addNotice)
  const panelChips = usePanelChips({
    mirror,
    closedReply: view.closedReply,
    sessions: work.sessions,
    tasks: work.taskList.tasks,
    patch: handlers.patch,
    submitAsk: (text) => void handlers.submitAsk(text),
    openLive: (id) => dispatch({ kind: 'open live', id }),
  })
  // The subscription below is made once per mount. Without the effect event it would keep calling
  // the handler of the first render, which holds the initial view.
  const makeRoomForCall = useEffectEvent(handlers.makeRoomForCall)
  useEffect(() => window.jarnIsland.onAttention(() => makeRoomForCall()), [])
  useEffect(() => window.jarnIsland.onPttSound(playPttSound), [])
  useEffect(() => sayTourLines(window), [])
  // Last of the subscriptions: it tells the main process that the page listens.
  useEffect(() => followIsland(dispatch), [])

  // The checks run from the narrowest case to the widest, and closing is what remains when neither
  // applies.
  function onEscape(): void {
    // A write card is declined by its own buttons; cancelling the task would leave it waiting.
    if (mirror.writeConfirm && mode === 'question') return
    // The first Escape takes back the field, and not the task.
    if (view.typing && mode === 'working') dispatch({ kind: 'turned away' })
    else close()
  }
  useKeyboard(view, mode, onEscape)

  // Only an answer brings its own width; in the other modes undefined is passed on to islandSize
  // and setMode.
  const width = mode === 'answer' ? answerWidth(facts, safeArea) : undefined
  const size = islandSize({ mode, safeArea, measured: measured[mode], width, chipsHeight })
  // The panel with no tab and no pending sign-in is the one case that is not expanded. With tab
  // null it is false, and it turns true when a tab opens or the mode changes.
  const expanded = mode !== 'panel' || view.tab !== null || Boolean(inputs.signInFirst)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each show resets the mode in the main process
  useEffect(() => {
    // The page leaves the permission card only when the card is gone or something outranks it.
    void window.jarnIsland.setMode(mode, size.heightOverride, width, {
      expanded,
      forceSetupExit: true,
      takesText: view.typing,
    })
  }, [mode, size.heightOverride, width, expanded, view.typing, view.shows])

  const peekYields =
    Boolean(mirror.sessionPeek) &&
    sessionPeekYields({
      ...inputs,
      active: mirror.active,
      thinking: mirror.thinking,
      answerChanged: view.answerChangedSincePeek,
    })
  // Clearing the peek makes peekYields false again through its Boolean test, so the effect settles
  // after one dispatch instead of looping.
  useEffect(() => {
    if (peekYields) dispatch({ kind: 'update', patch: { sessionPeek: null } })
  }, [peekYields])

  // The named keys follow the spreads and win over equal names in them. A missing receipt is no
  // failure, since undefined === false is false.
  const isStrayReply = shouldAutoDismissStrayReply({
    ...inputs,
    ...facts,
    mode,
    pillHovered,
    inUse: view.inUse,
    leaving: presence !== 'shown',
    realtimeLiveOrActive: inputs.realtimeActive || speaking,
    hasFailed: mirror.taskReceipt?.ok === false,
  })
  // The timer calls the newest handler through this. Listing the handler as a dependency would
  // restart the countdown on each render.
  const closeStrayReply = useEffectEvent(handlers.closeStrayReply)
  useEffect(() => {
    if (!isStrayReply) return
    const timer = setTimeout(closeStrayReply, strayReplyAutoDismissMs(facts.answerText))
    // The cleanup cancels the countdown when the reply stops being stray or its text changes. If
    // it becomes stray again, the full delay starts over.
    return () => clearTimeout(timer)
  }, [isStrayReply, facts.answerText])

  const onEntered = useCallback(() => dispatch({ kind: 'entered' }), [])

  function viewOfMode(): ReactNode {
    // An unchanged height returns the same object, so React has no new state to render. If
    // 'answer' holds 240, another 240 changes nothing, while 260 makes a copy that leaves the
    // other modes' heights alone.
    const onSize = (height: number) =>
      setMeasured((others) => (others[mode] === height ? others : { ...others, [mode]: height }))
    const common = { onSize, onClose: close }
    switch (mode) {
      case 'panel':
        return (
          <PageDataContext value={pageData}>
            <TourDemoContext value={view.tourDemo}>
              <PanelView
                {...common}
                chips={panelChips}
                view={view}
                hovered={pillHovered}
                pages={pages}
                ask={ask}
                work={work}
                dispatch={dispatch}
                addNotice={addNotice}
              />
            </TourDemoContext>
          </PageDataContext>
        )
      case 'working':
        return (
          <WorkingView
            mirror={mirror}
            cutout={safeArea.halfWidth > 0}
            field={view.typing && <AskField {...ask} />}
            chips={
              <>
                {mirror.nextAction && (
                  <NextActionChip
                    label={mirror.nextAction.label}
                    onRun={() => void handlers.submitAsk(mirror.nextAction!.ask)}
                  />
                )}
                {mirror.paused && <PausedChip {...mirror.paused} />}
              </>
            }
            onStop={handlers.closeNotch}
            onSize={onSize}
          />
        )
      // A new answerCount remounts the view and drops its local state; the draft is held outside
      // it and stays.
      case 'answer':
        return (
          <AnswerMode
            key={view.answerCount}
            mirror={mirror}
            title={answerTitle(mirror, facts)}
            width={size.view.w}
            promptDoc={facts.promptDoc}
            dismiss={close}
            onAskMore={handlers.onAskMore}
            onShowHow={handlers.onShowHow}
            onOpen={handlers.onOpen}
            draft={ask.draft}
            onDraft={(draft) => {
              ask.setDraft(draft)
              // Any character counts as composing, even a single space; only an empty draft ends
              // it.
              dispatch({ kind: 'composing', composing: draft !== '' })
            }}
            onPaste={ask.onPaste}
            onSend={ask.send}
            onChipsHeight={setChipsHeight}
            onSize={onSize}
          />
        )
      case 'question':
        // A write card takes precedence over a question within the same mode. Its id is the key,
        // so a following card starts with fresh state.
        return mirror.writeConfirm ? (
          <WriteConfirmView key={mirror.writeConfirm.id} card={mirror.writeConfirm} onSize={onSize} />
        ) : (
          <QuestionView
            key={view.questionCount}
            {...common}
            mirror={mirror}
            questionId={view.questionCount}
            summonses={view.summonses}
          />
        )
      // Without a card the expression yields the empty value itself, and nothing is drawn.
      case 'permission':
        return (
          mirror.permission && <PermissionView {...common} card={mirror.permission} addNotice={addNotice} />
        )
      case 'listening':
        return <ListeningBar {...common} mirror={mirror} />
      case 'realtime':
        return (
          <RealtimeView
            {...common}
            mirror={mirror}
            cutout={safeArea.halfWidth > 0}
            answer={facts.ordinaryAnswer ? facts.answerText : ''}
            onOpenPeek={() => {
              void window.jarnIsland.nudgeFocus(true)
              dispatch({ kind: 'expand' })
              // If no task matches the peek, the id is undefined and the action is still
              // dispatched.
              dispatch({ kind: 'open live', id: taskOfPeek(mirror.sessionPeek, work.taskList.tasks)?.id })
            }}
          />
        )
    }
  }

  // The character sits in the overlay, outside the mode's node, so switching views does not
  // remount it. It counts as on screen in any presence but 'hidden', whereas notices and the stray
  // reply test for exactly 'shown'.
  return (
    <Notch
      view={{
        mode,
        box: size.view,
        node: (
          // The end of a timer is also the answer, where that has set the timer.
          <NoticeContext value={line === mirror.answer ? undefined : line}>{viewOfMode()}</NoticeContext>
        ),
      }}
      pill={size.pill}
      safeArea={safeArea}
      presence={presence}
      taps={view.taps}
      overlay={
        <NotchJarn
          view={{ ...mirror, mode, transcribing: mirror.heard }}
          onScreen={presence !== 'hidden'}
          speaking={speaking}
          level={mirror.level}
          attention={Boolean(mirror.paused)}
          peek={Boolean(mirror.sessionPeek)}
          onFilesDropped={() => addNotice('To attach a file, press + beside the ask field.')}
        />
      }
      onEntered={onEntered}
      onHover={setPillHovered}
    />
  )
}
