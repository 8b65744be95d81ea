/*
 * Wires the account, this computer's sound and the connected services into what the loop uses: one
 * service tool, a tool search, fast-lane readers, Situation sources and a hook. The parts are
 * built once, but changing state such as timers and approvals is read through functions at the
 * time of a call. Built-in tools and connected services meet in builtIns, whose call is the single
 * entry for the tool. The hook starts the location refresh in the background, and the sources then
 * read only the cached result.
 */
import type { CoarseLocation } from '../../../../shared/backend/protocol/lookups.ts'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { createCallAsUser } from '../../../backend/call-as-user.ts'
import { missingAccessIn } from '../../../connectors/local/access/missing-access.ts'
import { writeWaitsOnUser } from '../../../connectors/tools/calls/call-texts.ts'
import { captureSystemAudio } from '../../../desktop/media/listen/capture.ts'
import { createAudioListenClient, listenWaitsOnUser } from '../../../desktop/media/listen/listen.ts'
import { isScriptedPlayer } from '../../../desktop/media/player-control.ts'
import { screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { FastLaneDeps } from '../../fast-lane/fast-lane.ts'
import { createCoarseLocation } from '../../fast-lane/web/coarse-location.ts'
import type { SituationSources } from '../../situation/live/sources.ts'
import { createBuiltIns } from '../../tools/service/built-ins.ts'
import { createReminderTools } from '../../tools/service/reminders.ts'
import { serviceTool } from '../../tools/service/service-tool.ts'
import { createSoundTools } from '../../tools/service/sound.ts'
import { createTimerTools } from '../../tools/service/timers.ts'
import { createWebSearch } from '../../tools/service/web-search.ts'
import { createWorkspaceTools } from '../../tools/service/workspaces.ts'
import type { AgentDeps } from '../agent-deps.ts'
import type { AskHook } from '../base/deps.ts'
import type { AskSafety } from './ask-safety.ts'
import { type ConnectedServicesDeps, createConnectedServices } from './connected-services.ts'

/**
 * Takes the city out of a memory row: "Your home city is Lima." gives "Lima". The row must match
 * from its start to the closing full stop, so a longer sentence about the city does not count
 * unless it has this form.
 */
const HOME_CITY_ROW = /^Your home city is (.+)\.$/
const HOME_CITY_ROWS = 12
/** The first ask after a start may come before the backend has named the city. */
const LOCATION_WAIT_MS = 1000

type ServiceAreas = Pick<
  AgentDeps,
  | 'platform'
  | 'helper'
  | 'apps'
  | 'backend'
  | 'world'
  | 'connectors'
  | 'media'
  | 'playOnSpotify'
  | 'timers'
  | 'addReminder'
>

interface ServiceParts {
  safety: Pick<AskSafety, 'standingApprovals' | 'outflows'>
  findSkills: ConnectedServicesDeps['findSkills']
  searchMemory(query: string, limit: number): Promise<MemoryRow[] | null>
  emit(event: LoopEvent): void
}

/**
 * The first row in the given order that has a city wins. A null result of the search and a list
 * without a match both give undefined.
 */
const homeCityIn = (rows: MemoryRow[] | null) =>
  rows?.map(({ text }) => HOME_CITY_ROW.exec(text)?.[1]).find(Boolean)

export type LiveServices = ReturnType<typeof createLiveServices>

/** Connects the loop to the web search, the user's location, the sound of this computer and the connected services. */
export function createLiveServices(
  {
    platform,
    helper: { axBinaryPath, runHelperOnce },
    apps,
    backend,
    world,
    connectors,
    media,
    playOnSpotify,
    timers,
    addReminder,
  }: ServiceAreas,
  { safety, findSkills, searchMemory, emit }: ServiceParts,
) {
  const { os, application } = platform
  const isMac = os.name === 'darwin'
  const callAsUser = createCallAsUser(backend.access)
  const { getCachedCoarseLocation, refreshCoarseLocationInBackground: refreshLocation } =
    createCoarseLocation(callAsUser)
  const connected = createConnectedServices({
    ...connectors,
    findSkills,
    // A function, so that an approval given or withdrawn later counts for the next call without
    // building the services again.
    standingApprovals: () => safety.standingApprovals.listActive(),
    serviceArgs: world.serviceArgs,
    outflow: safety.outflows.of,
  })
  const { volume_set, music_control } = createSoundTools(media)
  const listenAudio = createAudioListenClient(callAsUser, async (asked) => {
    // A player that is paused to hear the user would be silent.
    await media.resumeMediaAfterVoice({ immediate: true })
    // Asked for at the time of the capture, because the application's processes can change while
    // it runs.
    const ownPids = () => application.processIds()
    return captureSystemAudio({ isMac, axBinaryPath, runHelperOnce, screenCaptureAllowed, ownPids }, asked)
  })
  // On platforms other than macOS, the spread of false adds no key. Music control, listening and
  // workspaces are then absent from the built-ins, not present and failing, while volume_set stays
  // everywhere.
  const builtIns = createBuiltIns({
    webSearch: createWebSearch(callAsUser),
    timers: createTimerTools(timers),
    reminders: createReminderTools({ addReminder, timers }),
    hasRunningTimer: () => timers().live().length > 0,
    sound: { volume_set, ...(isMac && { music_control }) },
    ...(isMac && {
      listenAudio,
      workspaces: createWorkspaceTools((ask_id, order) => emit({ ask_id, kind: 'workspace', order })),
    }),
    callConnected: connected.call,
  })

  // Tries three sources in order: the home city in the memory, the cached location, and a refresh
  // that may take up to 1000 ms. With "Your home city is Lima." in the memory the result is {
  // city: 'Lima' }, even when a location is cached. If the refresh is too slow, the result is null
  // and the ask goes on without a place.
  async function weatherPlace(): Promise<CoarseLocation | null> {
    const city = homeCityIn(await searchMemory('your home city', HOME_CITY_ROWS))
    return city
      ? { city }
      : (getCachedCoarseLocation() ?? settledWithin(refreshLocation(), LOCATION_WAIT_MS, null))
  }

  // Hands the result on unchanged and writes one log entry about it. JSON.stringify escapes line
  // breaks in the query, so the words can't split the entry. Times that the player did not report
  // are logged as 0.
  async function playSpotify(query: string, signal: AbortSignal) {
    const result = await playOnSpotify({ query, signal })
    const { ok, verified, resolveMs = 0, playMs = 0, uri, error } = result
    console.log(
      `[jarn-loop] spotify_play query=${JSON.stringify(query)} ok=${ok} verified=${verified} resolve_ms=${resolveMs} play_ms=${playMs}${uri ? ` uri=${uri}` : ''}${error ? ` err=${error}` : ''}`,
    )
    return result
  }

  // Joined to the lane only on macOS. Elsewhere these keys are missing, so the lane has to treat
  // each of them as optional.
  const players: Partial<FastLaneDeps> = {
    // Undefined tells the lane that this app can't be controlled by script.
    media: (app) => (isScriptedPlayer(app) ? { play: true, pause: true } : undefined),
    runMedia: media.runMedia,
    playingPlayer: media.playingPlayer,
    // Asks for a fresh reading instead of one kept from earlier, since playback can start or stop
    // at any moment.
    audioPlaying: () => media.otherAppPlayingAudio({ fresh: true }),
    playSpotify,
  }
  // Neither refresh is awaited, so an ask is not held up by them. The price is that an ask may
  // still see the values from before the refresh.
  function startRefresh(): void {
    void refreshLocation()
    void apps.refreshNativeApps()
  }

  return {
    tool: serviceTool({
      call: builtIns.call,
      // True when at least one of the three checks sees a failure that the user has to settle: a
      // write, a listen or a missing access.
      waitsOnUser: (failure) =>
        writeWaitsOnUser(failure) || listenWaitsOnUser(failure) || missingAccessIn(failure) !== undefined,
    }),
    // Built-in tools come before those of connected services, and both lists are kept whole.
    searchTools: async (query: string) => [...builtIns.search(query), ...(await connected.search(query))],
    lane: { weatherPlace, ...(isMac && players) } satisfies Partial<FastLaneDeps>,
    sources: {
      location: getCachedCoarseLocation,
      // The row of the built-ins is there in any case. When the connected services give null, it
      // stands alone.
      services: async (said) => [builtIns.row(said), ...((await connected.rows(said)) ?? [])],
    } satisfies Partial<SituationSources>,
    hook: { prewarm: startRefresh, beforeAsk: startRefresh } satisfies AskHook,
  }
}
