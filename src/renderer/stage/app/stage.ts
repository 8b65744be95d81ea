/*
 * Builds the parts that the scenes share and joins them through one store, which is read anew at
 * each use. Starting reads the saved choices, enters the first scene and follows the window; from
 * then on, scenes move themselves forward or back through the stage object. Entering a scene
 * clears what the last one left and saves the new one. Speech goes from the microphone through the
 * transcriber to the utterances, which either leave it to the scene or have it answered aloud.
 * Closing silences everything, and the function returned by start releases the listeners.
 */
import { isUseCaseId } from '../../../shared/backend/use-cases.ts'
import { NO_CHARACTER } from '../../../shared/character/catalog.ts'
import type { Point } from '../../../shared/desktop/frame.ts'
import { isVoiceStyle } from '../../../shared/ipc/settings.ts'
import { type SceneId, STAGE_INDEX_BY_SCENE } from '../../../shared/setup/scenes.ts'
import { releaseAll } from '../../../shared/util/release-all.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { asPttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { track } from '../../shared/analytics/track.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { MicChooser } from '../../shared/microphone/choice/mic-chooser.ts'
import { canHoldKeys, readPerms } from '../../shared/permissions/permissions.ts'
import { RENDERER_PLATFORM } from '../../shared/platform-wording.ts'
import { createLiveClips } from '../../shared/spoken-lines/live-clips.ts'
import { anchorRect } from '../canvas/anchors.ts'
import { glidePath } from '../canvas/glide-path.ts'
import { behindPointer, type Size, toCanvas, toGlobal } from '../canvas/layout.ts'
import { createLiveAnswers } from '../push-to-talk/answers/answer-live.ts'
import { createKeyState } from '../push-to-talk/keys/key-state.ts'
import { createStageMicrophone } from '../push-to-talk/microphone/stage-microphone.ts'
import { createStageVoice, type StageVoice } from '../push-to-talk/stage-voice.ts'
import { createStageTranscriber } from '../push-to-talk/transcribe.ts'
import { createUtterances } from '../push-to-talk/utterances.ts'
import { nextSceneFor, prevSceneFor, resolveFirstScene, scenesFor } from '../script/scene-order.ts'
import type { Stage } from '../script/stage-context.ts'
import { Speaker } from '../speech/speaker.ts'
import { type AmbientMusic, startAmbientMusic } from './ambient-music.ts'
import { characterCalls } from './character-calls.ts'
import { createMouseClaims } from './mouse-claims.ts'
import { createStageStore, layoutOf, NO_CAPTION } from './state.ts'
import { createStageStepTracker } from './step-tracker.ts'

/** How long the last scene takes to leave before a milestone. */
const MILESTONE_MS = 420
const MUSIC_END_MS = 400
const READ_LIMIT_MS = 3000

const isDemo = (scene: SceneId | null) => scene?.startsWith('demo-') ?? false
/**
 * In these scenes the user is asked to speak, so what they say belongs to the scene.
 */
const invitesAsk = (scene: SceneId | null) => scene === 'keys' || isDemo(scene)

/** Builds what the scenes share. `canvas` returns the element on which they draw. */
export function createStage(page: Window, canvas: () => Element | null) {
  const { jarn, jarnOnboarding, jarnSetup, jarnStage } = page
  const platform = RENDERER_PLATFORM
  const store = createStageStore(platform)
  const now = store.get
  const layout = () => layoutOf(now())
  // Undefined until the first scene is entered, and again after closing, so each use must allow
  // for its absence.
  let music: AmbientMusic | undefined

  const mouse = createMouseClaims(jarnStage.setInteractive)
  const character = characterCalls(jarnSetup, () => now().character !== NO_CHARACTER)
  // Null passes through and sends the character back to the pointer. A point is converted with the
  // origin and layout of the moment, since the display can change between two flights.
  const fly = (to: Point | null) => character.flyTo(to && toGlobal(to, now().origin, layout()))
  const speaker = new Speaker({
    store,
    clips: createLiveClips(jarn.edge.voiceClip),
    notch: jarnStage.notch,
    duckMusic: (on) => music?.duck(on),
  })

  const answerLive = createLiveAnswers(page)
  // The scene comes with the utterance, while the rest is read from the store when it arrives.
  const utterances = createUtterances(({ scene, text }) => {
    const { useCase, trigger, windowed } = now()
    if (invitesAsk(scene)) {
      console.log(`[jarn-stage] a hold during ${scene} is the demo's ask, not a question`)
      return
    }
    const reply = answerLive(text, { scene, useCase, trigger })
    void reply.then(({ length }) =>
      console.log(`[jarn-stage] answering a question asked during ${scene ?? 'setup'} (${length} chars)`),
    )
    // A windowed stage has no room for captions.
    speaker.answer(reply, { notch: windowed })
  })
  const keys = createKeyState({ page, onPttMods: jarnOnboarding.onPttMods, trigger: () => now().trigger })
  const chooser = new MicChooser({
    media: page.navigator.mediaDevices,
    storage: page.localStorage,
    audioInputFacts: jarn.audioInputFacts,
  })
  const microphone = createStageMicrophone({
    media: page.navigator.mediaDevices,
    chooseMicDevice: () => chooser.chooseMicDevice(),
    // A failed read counts as no permission.
    isGranted: () =>
      jarnOnboarding.permissions().then(
        ({ mic }) => mic,
        () => false,
      ),
    // `voice` is declared further down, so a call before createStage gets there would throw.
    onLevel: (rms) => voice.noteLevel(rms),
  })
  const voice: StageVoice = createStageVoice({
    scene: () => now().scene,
    keys,
    microphone,
    onPttTap: jarnOnboarding.onPttTap,
    transcribe: createStageTranscriber(page).transcribe,
    notch: jarnStage.notch,
    dispatch: utterances.dispatchUtterance,
  })

  // The list is worked out at each call, because the use case and the permissions change which
  // scenes there are.
  const stepEvents = createStageStepTracker(() => scenesFor(platform, now().useCase, now().canHoldKeys))

  function enter(scene: SceneId, options?: { skipped: boolean }): void {
    // All of this changes in one step, so that no render shows the new scene with the old pointer
    // or caption. The new scene also ends a glide that is still running.
    store.set({ scene, leavingScene: false, pointer: null, cursorHidden: false, caption: NO_CAPTION })
    // A line of the scene before may still be on the notch.
    jarnStage.notch('clear')
    for (const { event, props } of stepEvents(scene, options)) track(event, props)
    void speaker.prepare(scene)
    withoutWaiting(() => jarnStage.saveScene(scene))
    withoutWaiting(() => jarnSetup.setStage(STAGE_INDEX_BY_SCENE[scene]))
  }

  // Does nothing after the last scene or while a scene is already leaving, so a second call cannot
  // skip a scene. Going from the keys to the character happens at once, but from the use case to a
  // demo the old scene first gets 420 ms to leave.
  function next(options?: { skipped: boolean }): void {
    const { scene, useCase, canHoldKeys, leavingScene } = now()
    const following = scene && nextSceneFor(scene, platform, useCase, canHoldKeys)
    if (!following || leavingScene) return
    if (scene !== 'use-case' || !isDemo(following)) {
      enter(following, options)
      return
    }
    // Stays set until enter clears it, and blocks both next and back in the meantime.
    store.set({ leavingScene: true })
    // The scene is compared again because the wait may have outlived it.
    setTimeout(() => now().scene === scene && enter(following), MILESTONE_MS)
  }

  function back(): void {
    const { scene, useCase, canHoldKeys, leavingScene } = now()
    const earlier = scene && prevSceneFor(scene, platform, useCase, canHoldKeys)
    if (earlier && !leavingScene) enter(earlier)
  }

  // Moves the drawn pointer to a point, frame by frame, and resolves to true on arrival or to
  // false when the scene changed on the way. The character follows only on arrival.
  function glide(to: Point): Promise<boolean> {
    const { scene, pointer } = now()
    store.set({ cursorHidden: true })
    // Without a pointer on the canvas, the path begins to the lower left: for a target at 400, 300
    // it starts at 240, 420.
    const path = glidePath(pointer ?? { x: to.x - 160, y: to.y + 120 }, to)
    const startedAt = performance.now()
    return new Promise((resolve) => {
      function step(): void {
        // Checked before the pointer is set, or an old glide would draw its pointer into the new
        // scene.
        if (now().scene !== scene) {
          resolve(false)
          return
        }
        const elapsed = performance.now() - startedAt
        // Set before the time is compared, so the frame that reaches the end is drawn too.
        store.set({ pointer: path.at(elapsed) })
        if (elapsed < path.ms) {
          requestAnimationFrame(step)
          return
        }
        fly(behindPointer(to))
        resolve(true)
      }
      requestAnimationFrame(step)
    })
  }

  const stage: Stage = {
    say: (line, options) => speaker.say(line, options),
    next,
    back,
    glide,
    anchor: (name) => anchorRect(canvas(), name, layout().scale),
    fly,
    scale: character.scale,
    visible: character.visible,
    art: character.art,
    notch: jarnStage.notch,
    setInteractive: mouse.setByScene,
    setCursorHidden: (cursorHidden) => store.set({ cursorHidden }),
    quiet: () => speaker.quiet(),
    toCanvas: (point) => toCanvas(point, layout()),
    platform,
    store,
    keys,
    onHold: voice.onHold,
    onUtterance: utterances.onUtterance,
    expectSpeech: microphone.keepWarm,
    claimMouse: mouse.claim,
  }

  // The origin places the canvas on the screen, and the size decides how it is fitted.
  const setDisplay = ({ x, y, width, height }: Point & Size) =>
    store.set({ origin: { x, y }, display: { width, height } })

  /** Reads what the first scene depends on. A read that fails leaves the default. */
  async function readStart(): Promise<void> {
    // One slow answer cannot hold up the start for longer than the limit, as the reads run side by
    // side.
    const read = <T>(call: () => Promise<T>) => settledWithin(call, READ_LIMIT_MS, undefined)
    const [style, id, useCase, shortcut, origin, saved, setup, perms] = await Promise.all([
      read(jarn.getVoice),
      read(jarn.getCharacter),
      read(jarn.getUseCase),
      read(jarn.getShortcut),
      read(jarnStage.origin),
      read(jarnStage.savedScene),
      read(jarnSetup.get),
      read(readPerms),
    ])
    // The armed trigger comes before the saved one when both are given.
    const trigger = asPttTrigger(shortcut?.armedTrigger ?? shortcut?.trigger)
    // Spreading false adds nothing, so a missing or unknown value keeps what the store has. A use
    // case that is already set stays, since it may have been chosen while the reads were running.
    store.set({
      ...(isVoiceStyle(style) && { voice: style }),
      ...(id && { character: id }),
      ...(isUseCaseId(useCase) && !now().useCase && { useCase }),
      ...(trigger && { trigger }),
      ...(perms && { canHoldKeys: canHoldKeys(perms) }),
    })
    if (origin) setDisplay(origin)
    // The stage may have begun to close during the reads. Going on would start speech and music
    // after close had silenced them.
    if (now().closing) return
    track('onboarding_started', { flow: 'stage', total_steps: scenesFor(platform).length })
    // A scene that has already been entered is kept.
    if (!now().scene) enter(resolveFirstScene(page.location.hash, saved ?? '', platform))
    // If the setup state could not be read, there is no music.
    if (setup?.active) music = startAmbientMusic()
  }

  function close(ms: number): void {
    // Set first, so that a start still waiting for its reads stops there.
    store.set({ closing: true })
    console.log(`[jarn-stage] closing: audio to silence over ${ms}ms`)
    music?.stop(ms)
    // Later calls to duck or hush then find no music and cannot raise the level again during the
    // fade.
    music = undefined
    void speaker.fadeOut(ms)
    microphone.releaseStageMic()
  }

  /** Returns a function that ends the stage. */
  function start(): () => void {
    // The keys belong to the stage while it is open, so that a hold opens no ordinary ask.
    withoutWaiting(() => jarnOnboarding.pttCapture(true))
    function follow(): void {
      // The new size decides whether the stage counts as windowed, and so changes the layout.
      store.set({ viewport: { width: page.innerWidth, height: page.innerHeight } })
      // The stage may have moved to another display.
      withoutWaiting(() => jarnStage.origin().then(setDisplay))
    }
    page.addEventListener('resize', follow)
    // After a failure the scene can remain null, which leaves the stage empty but open.
    readStart().catch((error) => console.error('[jarn-stage] the stage did not start:', error))
    // The subscriptions begin right here, as the arguments are evaluated. What they return is kept
    // for the end.
    return releaseAll(
      jarn.onCharacterChanged((id) => store.set({ character: id })),
      jarn.onUseCaseChanged((useCase) => store.set({ useCase })),
      jarnStage.onFadeOut(close),
      voice.onHold((event) => {
        // Every event other than the start counts as letting go, for the voice and the music
        // alike.
        speaker.setHeld(event === 'start')
        music?.hush(event === 'start')
      }),
      voice.dispose,
      keys.dispose,
      microphone.releaseStageMic,
      () => page.removeEventListener('resize', follow),
      () => music?.stop(MUSIC_END_MS),
    )
  }

  return { stage, start }
}
