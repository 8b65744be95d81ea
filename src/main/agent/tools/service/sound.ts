/*
 * Turns a plan's input into calls on the desktop media layer and its results into one sentence.
 * Input is checked before anything is touched, and bad input, a closed player or a missing
 * reaction is thrown as an error whose message the planner can act on. Music control first settles
 * on a player, then sends it the verb and reads the track from the same call's output.
 */
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { Media } from '../../../desktop/media/install.ts'

const PLAYERS = ['Spotify', 'Music']
const PLAYER_VERBS: Record<string, string> = {
  next: 'next_track',
  previous: 'previous_track',
  pause: 'pause',
  play: 'play',
}
/** In percent. A change that only lowers the volume does not silence it. */
const LEAST_AUDIBLE = 5

export type SoundTools = ReturnType<typeof createSoundTools>

/** Lets a plan set the volume and control a music player. Each throws with a sentence for the planner. */
export function createSoundTools(media: Pick<Media, 'changeVolume' | 'runMedia' | 'playingPlayer'>) {
  /** The player that plays, or else one that runs. */
  async function findPlayer(): Promise<string | undefined> {
    const playing = await media.playingPlayer(PLAYERS)
    if (playing) return playing
    // `now_playing` serves as a probe: a player counts as running when the call is ok. If both run
    // and neither plays, the order of `PLAYERS` decides.
    const states = await Promise.all(PLAYERS.map((app) => media.runMedia('now_playing', app)))
    return PLAYERS.find((_, at) => states[at]?.ok)
  }

  return {
    async volume_set({ to, by }: JsonObject): Promise<string> {
      const [level, change] = [to, by].map((each) => (typeof each === 'number' ? each / 100 : undefined))
      // A level of 0 is valid, hence the comparison with undefined, while a change of 0 counts as
      // no input.
      if (level === undefined && !change) throw new Error('volume_set needs {"to": 40} or {"by": -15}.')
      const volume = await media.changeVolume((before) => {
        if (level !== undefined) return level
        // The floor is the lower of 5 % and the current volume. From 0.1 by -0.2 this gives
        // max(-0.1, 0.05) = 0.05; from 0.02 it gives max(-0.18, 0.02) = 0.02.
        return Math.max(before + change!, Math.min(before, LEAST_AUDIBLE / 100))
      })
      if (!volume) throw new Error('The volume of this sound output cannot be changed.')
      const [before, after] = [volume.before, volume.after].map((each) => Math.round(each * 100))
      return `The volume was ${before} %, and is now ${after} %.`
    },

    async music_control({ action }: JsonObject): Promise<string> {
      const verb = PLAYER_VERBS[String(action)]
      if (!verb) throw new Error(`music_control needs {"action": ${Object.keys(PLAYER_VERBS).join(' | ')}}.`)
      const player = await findPlayer()
      if (!player)
        throw new Error(`${PLAYERS.join(' and ')} are closed. Another app or a page may be what plays.`)
      const { ok, verified, out = '' } = await media.runMedia(verb, player)
      if (!ok || !verified) throw new Error(`${player} did not react.`)
      // The last two fields are title and artist. Without a tab the one field is the title; empty
      // output gives an empty name, and the sentence ends without a track.
      const [name, artist] = out.split('\t').slice(-2)
      const track = name && `: "${name}"${artist ? ` by ${artist}` : ''}`
      return `${player} ${{ pause: 'is paused', play: 'plays' }[verb] ?? 'went to another song'}${track}.`
    },
  }
}
