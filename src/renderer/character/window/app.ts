/*
 * Wires up the whole character window in one constructor. Shared parts come first (choices,
 * memory, the auth boundary, speech, stores), then the controller, then the voice line, the
 * intake, listening and delivery, and last the modules that handle particular asks. Parts that
 * need each other are joined through functions that look up the later part when called, so none of
 * those functions may run while the constructor is still short of that part. What has to be undone
 * goes into `#releases`, which `dispose` runs backwards.
 */
import { bindOsReachability } from '../../shared/backend/network-state.ts'
import { followSessions } from '../../shared/bridge/agent-sessions.ts'
import { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import { createMicrophone } from '../../shared/microphone/microphone.ts'
import type { ProjectBridge } from '../../shared/projects/bridge.ts'
import { createTranscriber } from '../../shared/transcription/transcriber.ts'
import { createPageChoices } from '../../shared/user-settings/page-choices.ts'
import { fixTypedTypos } from '../../shared/vocabulary/grounding/typed-typos.ts'
import { createSpeechVocabulary } from '../../shared/vocabulary/speech-vocabulary.ts'
import { SessionStore } from '../../shared/work-sessions/session-store.ts'
import { mountCodingAgents } from '../coding/mount.ts'
import { GuideController } from '../controller/guide-controller.ts'
import { type Delivery, mountDelivery } from '../delivery/delivery.ts'
import { mountEndNotices } from '../delivery/terminal/end-notices.ts'
import { clearDiagDetail } from '../diagnostics/detail-ring.ts'
import { AskIntake } from '../intake/ask-intake.ts'
import { type Listening, mountListening } from '../listening/listening.ts'
import type { HostDeps } from '../live-line/host/parts.ts'
import { RecordStore } from '../live-line/state/record-store.ts'
import { createHomeCity } from '../local-asks/places/home-city.ts'
import { createPageSpeech } from '../speaking/page-speech.ts'
import type { Speech } from '../speaking/speech.ts'
import { conversationAuthBoundary } from './auth-boundary.ts'
import { mountArithmetic } from './modules/arithmetic.ts'
import { mountBackendSettings } from './modules/backend-settings.ts'
import { mountBackgroundTasks } from './modules/background-tasks.ts'
import { mountDebug } from './modules/debug/mount.ts'
import { mountExplanationCard } from './modules/explanation-card.ts'
import { createGoalNeedsProject } from './modules/goal-needs-project.ts'
import { mountHomeCity } from './modules/home-city.ts'
import { mountIslandInput } from './modules/island-input.ts'
import { mountJobAsks } from './modules/job-asks.ts'
import { mountLiveLine, type WindowLine } from './modules/live-line/mount.ts'
import { createCharacterMemory } from './modules/memory/character-memory.ts'
import { mountDeletions } from './modules/memory/deletions.ts'
import { mountPersonal, type Personal } from './modules/memory/personal.ts'
import { mountProjectUpkeep } from './modules/memory/project-upkeep.ts'
import { mountRuleMentions } from './modules/memory/rule-mentions.ts'
import { mountNetworkLines } from './modules/network-lines.ts'
import { mountPageScriptOffer } from './modules/page-script-offer.ts'
import { followAgentSessions } from './modules/projects/agent-sessions.ts'
import { mountNextStepAsks } from './modules/projects/next-step-asks.ts'
import { mountRepositoryAsks } from './modules/projects/repository-asks.ts'
import { mountWorkMemory } from './modules/projects/work-memory.ts'
import { mountPromptAsks } from './modules/prompt-asks.ts'
import { mountQuestionMailbox } from './modules/question-mailbox.ts'
import { mountSetupQuestions } from './modules/questions/setup-questions.ts'
import { mountVocabQuestion } from './modules/questions/vocab-question.ts'
import { mountReconnectOffer } from './modules/reconnect-offer.ts'
import { mountOwnDataBesideTask } from './modules/services/own-data-beside-task.ts'
import { mountServiceAsks } from './modules/services/service-asks.ts'
import { mountTimers } from './modules/timers.ts'
import { mountWorkspaceAsks } from './modules/workspace-asks.ts'
import { mountWriteReplies } from './modules/write-replies.ts'

/**
 * The root of the character window. It builds the controller and the intake, and mounts the window's modules. A
 * module subscribes to what it needs and returns the function that releases it.
 */
export class App {
  readonly controller: GuideController
  readonly delivery: Delivery
  readonly intake: AskIntake
  readonly listening: Listening
  readonly line: WindowLine
  readonly personal: Personal
  readonly speech: Speech
  /**
   * Run from the end to the start: memory and the controller stand first, so they outlast the
   * modules that use them.
   */
  readonly #releases: (() => void)[]

  /** `startLine` replaces the connection to the voice service. */
  constructor(page: Window, startLine?: HostDeps['startLine']) {
    const { jarn } = page
    // The same object seen through the type that the project and memory modules ask for.
    const projectBridge: ProjectBridge = jarn
    const choices = createPageChoices(page)
    const memory = createCharacterMemory(page, projectBridge)
    // Passed as a function so that the epoch is read anew each time and a later account change is
    // seen.
    choices.bindGoalAccountEpoch(() => memory.userModel.accountEpoch)
    // The second callback names `controller`, which is declared further down. A call before that
    // declaration has run would throw, so the boundary may reset the conversation only after the
    // controller exists.
    const authConversation = conversationAuthBoundary(
      async () => (await jarn.getSession())?.userId ?? null,
      () => controller.resetAccountConversation(),
    )
    // One object handed to speech, the controller, the intake and many modules, so what one of
    // them records the others can read.
    const recent = new RecentConversation()
    const records = new RecordStore(page.localStorage)
    const speech = createPageSpeech(page, recent)
    const sessionStore = new SessionStore(page.localStorage, authConversation.knownIdentity)
    const controller = new GuideController({
      jarn,
      speech,
      jarnIsland: page.jarnIsland,
      sessionStore,
      memory,
      timeline: {
        // A failed mark is dropped, so a lost timeline entry cannot become an unhandled rejection
        // or disturb the task.
        markScreenTimelineTask: (kind, taskId) => void jarn.screenTimeline.mark(kind, taskId).catch(() => {}),
      },
      recent,
      storage: page.localStorage,
      userId: authConversation.identity,
      peekUserSavedUrls: choices.peekUserSavedUrls,
    })
    // Assigned right away, because the mounts of the live line, the background tasks and others
    // read `this.personal` as they are called.
    this.personal = mountPersonal({
      controller,
      memory,
      recent,
      getSkills: jarn.getSkills,
      getDevToolsState: jarn.getDevToolsState,
      evidence: projectBridge.memoryEvidence,
    })
    const vocabulary = createSpeechVocabulary({
      jarn,
      memory,
      recent,
      savedUrls: choices,
      storage: page.localStorage,
      locale: page.navigator.language,
      account: authConversation.identity,
      worldNames: jarn.worldNames,
      liveProjectNames: memory.liveProjectNames,
    })
    // The order is fixed from here: the transcriber takes the vocabulary, and the microphone takes
    // functions of both.
    const transcriber = createTranscriber(jarn.edge, vocabulary)
    const microphone = createMicrophone(page, {
      transcribe: transcriber.transcribe,
      correctTranscript: vocabulary.correctTranscript,
      keyterms: vocabulary.streamKeyterms,
    })
    // One object shared by the live line, which learns the home from the user's turns, and by
    // `mountHomeCity` below.
    const home = createHomeCity(memory)
    const { fetchJson } = page.jarnQuick
    // The intake and listening are built on the line, so the line reaches them through functions.
    const line = mountLiveLine({
      page,
      controller,
      speech,
      memory,
      recent,
      records,
      startLine,
      personal: this.personal,
      micChooser: microphone.chooser,
      learnHomeFromTurn: (words) => home.learnHomeFromTurn(words, fetchJson),
      // Jobs are asked only if no background task claims the words. Both modules are mounted much
      // further down, so this may run only once the constructor has passed them.
      concernsTasks: (words) => backgroundTasks.concerns(words) || jobAsks.concerns(words),
      answersEarlierQuestion: (words) => backgroundTasks.takeLateAnswer(words),
      workspaceQuestionPending: () => workspaceAsks.questionPending(),
      writeCard: {
        shown: () => writeReplies.shown(),
        takeReply: (words) => writeReplies.takeReply(words),
      },
      intake: {
        // The intake in turn takes `line.forIntake` directly when it is built, so the line has to
        // exist first and this side of the circle is looked up late.
        submitAsk: (text, options) => intake.submitAsk(text, options),
        refuseSecret: (text, source) => intake.refuseSecret(text, source),
        isListeningOnly: (text) => intake.isListeningOnly(text),
      },
      listening: {
        // The arrow functions keep the app as `this` and look up `listening` at call time; the
        // field is still undefined while the line is being mounted.
        isCapturing: () => this.listening.isCapturing(),
        stopListening: () => this.listening.stopListening(),
        syncMediaHold: () => this.listening.syncMediaHold(),
        notePttLevel: (rms) => this.listening.level.notePttLevel(rms),
      },
    })
    // Mounted before the intake, which takes `learnVocabFrom` from it.
    const vocabQuestion = mountVocabQuestion({
      controller,
      vocabulary,
      // Checked at call time; `null` means that no voice session is live.
      isVoiceLive: () => line.host.liveSession() !== null,
    })
    const setupQuestions = mountSetupQuestions({
      controller,
      service: jarn,
      isVoiceLive: () => line.host.liveSession() !== null,
    })
    const intake: AskIntake = new AskIntake({
      controller,
      jarn,
      liveLine: line.forIntake,
      vocabulary: {
        correctTranscript: vocabulary.correctTranscript,
        fixTypedTypos,
        learnVocabFrom: vocabQuestion.learnVocabFrom,
      },
      recent,
    })

    // Has to precede the delivery, which takes `this.listening.isCapturing` as a value and not
    // through a function.
    this.listening = mountListening({
      jarn,
      controller,
      intake,
      microphone,
      transcriber,
      vocabulary,
      liveLine: line.forListening,
    })
    this.delivery = mountDelivery({
      jarn,
      controller,
      intake,
      speech,
      // The coding agents need the delivery's queue at once, so they are mounted second and are
      // reached here through a function.
      agentSessions: () => codingAgents.agentSessions(),
      storage: page.localStorage,
      line: line.host,
      cadence: line.greetingCadence,
      greetingSources: { listSessions: () => sessionStore.listSessions(), memoryForAsk: memory.memoryForAsk },
      isCapturing: this.listening.isCapturing,
      // The line gets the card itself from `shown`, while the delivery needs just a yes or no,
      // undefined meaning that no card is up.
      writeCardIsUp: () => writeReplies.shown() !== undefined,
    })
    const codingAgents = mountCodingAgents({
      jarn,
      controller,
      storage: page.localStorage,
      account: authConversation.knownIdentity,
      queued: this.delivery.background.queued,
    })
    const backgroundTasks = mountBackgroundTasks({
      jarn,
      controller,
      intake,
      recent,
      delivery: this.delivery,
      goalNeedsProject: createGoalNeedsProject({
        page,
        choices,
        memory,
        sessionStore,
        personal: this.personal,
      }),
    })
    // These three are constants, not mount calls inside the list below, because the functions
    // given to the line refer to them by name.
    const jobAsks = mountJobAsks({ jarn, controller, recent })
    const workspaceAsks = mountWorkspaceAsks({ jarn, controller })
    const writeReplies = mountWriteReplies({ jarn, controller, intake })
    // The secret of the next voice line is made ahead of its first use, and carries the user's names.
    void authConversation.firstRead.then(vocabulary.primeVoiceVocabulary)
    // An ask that was cut off has left an empty session, which the history would show for good.
    void authConversation.firstRead.then(() => sessionStore.repairMismatchedSessions())
    // The callbacks above use the local constants, so these four fields can wait until the end,
    // unlike `personal`, `listening` and `delivery`, which later mounts read from `this`.
    this.controller = controller
    this.intake = intake
    this.line = line
    this.speech = speech
    // Some entries are functions of parts built above; others are mount calls, which take effect
    // as the list is built, from top to bottom. The position therefore sets both the order of
    // mounting and, reversed, that of release. The controller and the intake are wrapped in arrows
    // so that `dispose` keeps its `this`.
    this.#releases = [
      memory.dispose,
      () => controller.dispose(),
      () => intake.dispose(),
      this.listening.dispose,
      line.release,
      this.delivery.dispose,
      backgroundTasks.release,
      jobAsks.release,
      codingAgents.release,
      followAgentSessions({
        controller,
        onAgentSessions: (callback) => followSessions(jarn, callback),
        ...memory.projects,
      }),
      intake.onInput(line.noteInput),
      jarn.onAuthChanged((_signedIn, userId) => {
        // The boundary hears of the new user first, because the vocabulary reads the account
        // through `authConversation.identity` and could otherwise prepare the voice line for the
        // previous one.
        authConversation.changed(userId)
        vocabulary.primeVoiceVocabulary()
      }),
      controller.task.onBegin(() => speech.noteAskStarted()),
      intake.onInput(() => speech.noteAskStarted()),
      controller.onAccountReset(() => speech.resetForAccount()),
      controller.onAccountReset(clearDiagDetail),
      controller.onAccountReset(vocabulary.resetForAccount),
      memory.onMemoryWiped(vocabulary.followMemoryWipe),
      mountDeletions({
        controller,
        memory,
        recent,
        sessionStore,
        records,
        bridge: page.jarnMemory,
        storage: page.localStorage,
        userId: authConversation.identity,
      }),
      this.personal.release,
      mountProjectUpkeep({ controller, memory, storage: page.localStorage, bridge: projectBridge }),
      mountRuleMentions({ jarn, controller }),
      mountEndNotices({ jarn, controller, line: line.host, isMuted: speech.isMuted }),
      mountWorkMemory({ jarn, memory, storage: page.localStorage }),
      vocabulary.installSaidListener(),
      jarn.loop.onEvent((event) => event.kind === 'names' && vocabulary.noteMeantNames(event.names)),
      vocabQuestion.release,
      setupQuestions.release,
      mountNetworkLines(controller),
      bindOsReachability(page),
      mountBackendSettings({ jarn, choices }),
      workspaceAsks.release,
      writeReplies.release,
      mountQuestionMailbox({ jarn, controller }),
      jarn.onCoachAction((action) => controller.coach.act(action)),
      mountExplanationCard({ jarn, controller }),
      mountDebug({
        page,
        controller,
        intake,
        choices,
        memory,
        recent,
        sessionStore,
        personal: this.personal,
      }),
      mountArithmetic({ controller, recent }),
      mountRepositoryAsks({ jarn, controller, recent }),
      mountNextStepAsks({ jarn, controller }),
      mountTimers({ jarn, controller, recent }),
      mountHomeCity({ controller, home, fetchJson }),
      mountPromptAsks({ jarn, controller, recent, personal: this.personal }),
      mountOwnDataBesideTask({ jarn, connectors: page.jarnConnectors, controller, recent }),
      mountServiceAsks({ jarn, connectors: page.jarnConnectors, controller, intake }),
      mountReconnectOffer({ jarn, controller, storage: page.localStorage }),
      mountPageScriptOffer({ browserPage: page.jarnBrowserPage, controller }),
      // Last, because the island sends asks as soon as the page listens.
      mountIslandInput({ jarn, controller, intake }),
    ]
  }

  dispose(): void {
    // `splice(0)` empties the list before the first release runs, so a second `dispose` does
    // nothing. With the entries backwards, the island input goes first and no new ask from there
    // reaches a controller that is being taken down; memory goes last.
    for (const release of this.#releases.splice(0).reverse()) release()
  }
}
