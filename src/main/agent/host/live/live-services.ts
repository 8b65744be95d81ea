import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { CoarseLocation } from '../../../../shared/backend/protocol/lookups.ts'
import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { createCallAsUser } from '../../../backend/call-as-user.ts'
import type { EdgeClientDeps } from '../../../backend/call-frame.ts'
import { writeWaitsOnUser } from '../../../connectors/tools/calls/call-texts.ts'
import type { Media } from '../../../desktop/media/install.ts'
import { isScriptedPlayer } from '../../../desktop/media/player-control.ts'
import { createSpotifyPlayer } from '../../../desktop/media/spotify/player.ts'
import type { FastLaneDeps } from '../../fast-lane/fast-lane.ts'
import { createCoarseLocation } from '../../fast-lane/web/coarse-location.ts'
import type { SituationSources } from '../../situation/live/sources.ts'
import { createBuiltIns } from '../../tools/service/built-ins.ts'
import { createReminderTools, type ReminderDeps } from '../../tools/service/reminders.ts'
import { type ServiceCall, type ServiceCallResult, serviceTool } from '../../tools/service/service-tool.ts'
import { createSoundTools } from '../../tools/service/sound.ts'
import { createTimerTools } from '../../tools/service/timers.ts'
import { createWebSearch } from '../../tools/service/web-search.ts'
import { createWorkspaceTools } from '../../tools/service/workspaces.ts'
import type { AskHook } from '../base/deps.ts'

const HOME_CITY_ROW = /^Your home city is (.+)\.$/
const HOME_CITY_ROWS = 12
/** The first ask after a start may come before the backend has named the city. */
const LOCATION_WAIT_MS = 1000

export interface LiveServicesDeps {
  os: Pick<OperatingSystem, 'name'>
  access: EdgeClientDeps
  media: Media
  timers: Parameters<typeof createTimerTools>[0]
  addReminder: ReminderDeps['addReminder']
  connectedServices: SituationSources['services']
  callConnected(call: ServiceCall): Promise<ServiceCallResult>
  searchMemory(query: string, limit: number): Promise<MemoryRow[] | null>
  /** Passes an order about workspaces on to the character page. */
  handBackWorkspace: Parameters<typeof createWorkspaceTools>[0]
}

const homeCityIn = (rows: MemoryRow[] | null) =>
  rows?.map(({ text }) => HOME_CITY_ROW.exec(text)?.[1]).find(Boolean)

/** Connects the loop to the web search, the user's location, the music players and the connected services. */
export function createLiveServices({
  os,
  access,
  media,
  timers,
  addReminder,
  connectedServices,
  callConnected,
  searchMemory,
  handBackWorkspace,
}: LiveServicesDeps) {
  const isMac = os.name === 'darwin'
  const callAsUser = createCallAsUser(access)
  const { getCachedCoarseLocation, refreshCoarseLocationInBackground: refreshLocation } =
    createCoarseLocation(callAsUser)
  const { volume_set, music_control } = createSoundTools(media)
  const builtIns = createBuiltIns({
    webSearch: createWebSearch(callAsUser),
    timers: createTimerTools(timers),
    reminders: createReminderTools({ addReminder, timers }),
    hasRunningTimer: () => timers().live().length > 0,
    sound: { volume_set, ...(isMac && { music_control }) },
    ...(isMac && { workspaces: createWorkspaceTools(handBackWorkspace) }),
    callConnected,
  })
  const playOnSpotify = createSpotifyPlayer({ os, callAsUser, media })

  async function weatherPlace(): Promise<CoarseLocation | null> {
    const city = homeCityIn(await searchMemory('your home city', HOME_CITY_ROWS))
    return city
      ? { city }
      : (getCachedCoarseLocation() ?? settledWithin(refreshLocation(), LOCATION_WAIT_MS, null))
  }

  async function playSpotify(query: string, signal: AbortSignal) {
    const result = await playOnSpotify({ query, signal })
    const { ok, verified, resolveMs = 0, playMs = 0, uri, error } = result
    console.log(
      `[jarn-loop] spotify_play query=${JSON.stringify(query)} ok=${ok} verified=${verified} resolve_ms=${resolveMs} play_ms=${playMs}${uri ? ` uri=${uri}` : ''}${error ? ` err=${error}` : ''}`,
    )
    return result
  }

  const players: Partial<FastLaneDeps> = {
    media: (app) => (isScriptedPlayer(app) ? { play: true, pause: true } : undefined),
    runMedia: media.runMedia,
    playingPlayer: media.playingPlayer,
    audioPlaying: () => media.otherAppPlayingAudio({ fresh: true }),
    playSpotify,
  }
  const startRefresh = () => void refreshLocation()

  return {
    tool: serviceTool({ call: builtIns.call, writeWaitsOnUser }),
    searchBuiltIns: builtIns.search,
    lane: { weatherPlace, ...(isMac && players) } satisfies Partial<FastLaneDeps>,
    sources: {
      location: getCachedCoarseLocation,
      services: async (said) => [builtIns.row(said), ...((await connectedServices(said)) ?? [])],
    } satisfies Partial<SituationSources>,
    hook: { prewarm: startRefresh, beforeAsk: startRefresh } satisfies AskHook,
  }
}
