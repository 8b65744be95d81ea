/*
 * Runs a named AppleScript template for a caller and reports whether its effect was seen.
 * `runScriptTemplate` finds the row, has the arguments checked against its `args`, and lets the
 * row's `build` turn them into a refusal, a script with run arguments, or a native batch.
 * `runBuild` then takes the matching path through the functions in `TemplateDeps`. For a script,
 * the text after "ok:" goes to the row's `readback`, which decides `verified`; a batch is judged
 * by how many items it completed.
 */
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { absolutePath, argsRefusal, CONTROL_CHARACTER, type ScriptEnv } from './arguments.ts'
import {
  BATCH_BODY_MAX,
  BATCH_TITLE_MAX,
  type NativeBatch,
  type NativeBatchResult,
  parseNativeBatch,
} from './native-batch.ts'
import {
  FINDER_NEW_FOLDER,
  FINDER_OPEN,
  FINDER_REVEAL,
  playerSources,
  SPOTIFY_PLAY_URI_SCRIPT,
} from './sources.ts'

const SCRIPT_NAME_MAX = 255
/**
 * Anchored at both ends, so a URI with anything after its 22-character id doesn't match. The `i`
 * flag lets the prefix be in either case too.
 */
export const SPOTIFY_URI_RE = /^spotify:(track|album|playlist|artist|episode|show):([a-z\d]{22})$/i

type Build = { refused: string } | { script: string; argv: string[] } | { batch: NativeBatch }

interface ScriptTemplateRow {
  id: string
  app: string
  stakes: 'mutate' | 'read'
  /** A name that ends in "?" is optional. */
  args: readonly string[]
  /** Receives arguments that have passed `argsRefusal`. */
  build(args: Record<string, string>, env: ScriptEnv): Build
  /** Whether the script's value proves the effect. A batch is proved by its receipts instead. */
  readback?(value: string, argv: string[]): boolean
  /** The script's value is the result's `out`. */
  hasOutput?: boolean
}

/**
 * `ok` means that the script or batch ran without failure, `verified` that its effect was also
 * seen. A player that isn't open answers "not-running", which gives `ok: true`, `verified: false`
 * and no `error`.
 */
export interface TemplateRunResult {
  ok: boolean
  verified: boolean
  error?: string
  /** Fields separated by tabs. */
  out?: string
}

export interface TemplateDeps {
  osascript(script: string, argv: string[]): Promise<{ ok: boolean; out: string }>
  nativeBatch(batch: NativeBatch): Promise<NativeBatchResult>
  env: ScriptEnv
}

/** The Mac's disks ignore case and Unicode form by default, and Finder ends a folder's path with a slash. */
const pathKey = (path: string) => trimEndChars(path, '/').normalize().toLowerCase()
/**
 * The tab makes the state a whole field, as in "playing", tab, track name, tab, artist.
 */
const isPlaying = (value: string) => value.startsWith('playing\t')

const pathRow = (id: string, script: string): ScriptTemplateRow => ({
  id,
  app: 'Finder',
  stakes: 'mutate',
  args: ['path'],
  build({ path: raw = '' }, env) {
    const checked = absolutePath(raw, env)
    // The script and `readback` both get the path that `absolutePath` returned, not the raw text.
    return 'path' in checked ? { script, argv: [checked.path] } : checked
  },
  // The reveal script returns the path of what Finder has selected, so "/Users/me/Docs/" matches a
  // request for "/users/me/docs".
  readback: (value, [path = '']) => pathKey(value) === pathKey(path),
})

/**
 * The keys must be the verbs that `playerSources` returns. `playerRows` looks them up through a
 * cast, so the compiler won't report a missing one, and its row would never be verified.
 */
const PLAYER_READBACKS = {
  play: isPlaying,
  // A stopped player counts as paused, because `pause` waits only until the player is no longer
  // playing.
  pause: (value: string) => /^(?:paused|stopped)\t/.test(value),
  now_playing: (value: string) => /^(?:playing|paused|stopped)\t/.test(value),
  // The skip scripts return the track without a player state, so any "ok:" value counts.
  next_track: () => true,
  previous_track: () => true,
}

/**
 * Makes one row for each verb, with ids such as "spotify.play" and "music.next_track".
 */
const playerRows = (app: string): ScriptTemplateRow[] =>
  Object.entries(playerSources(app)).map(([verb, script]) => ({
    id: `${app.toLowerCase()}.${verb}`,
    app,
    stakes: verb === 'now_playing' ? 'read' : 'mutate',
    args: [],
    build: () => ({ script, argv: [] }),
    readback: PLAYER_READBACKS[verb as keyof typeof PLAYER_READBACKS],
    hasOutput: verb !== 'play' && verb !== 'pause',
  }))

/**
 * Unlike the rows from `playerRows`, this one has a script without the "not-running" check, so it
 * starts Spotify when it is closed.
 */
const spotifyPlayUriRow: ScriptTemplateRow = {
  id: 'spotify.play_uri',
  app: 'Spotify',
  stakes: 'mutate',
  args: ['uri'],
  build: ({ uri = '' }) =>
    SPOTIFY_URI_RE.test(uri.trim())
      ? { script: SPOTIFY_PLAY_URI_SCRIPT, argv: [uri.trim()] }
      : { refused: 'bad-uri' },
  readback: isPlaying,
  hasOutput: true,
}

const newFolderRow: ScriptTemplateRow = {
  id: 'finder.new_folder',
  app: 'Finder',
  stakes: 'mutate',
  args: ['parent', 'name'],
  build({ parent = '', name = '' }, env) {
    const checked = absolutePath(parent, env)
    if ('refused' in checked) return checked
    if (CONTROL_CHARACTER.test(name)) return { refused: 'control-character' }
    if (name.length > SCRIPT_NAME_MAX) return { refused: 'too-long' }
    // Refuses the empty name, ".", ".." and any name with a slash or colon, which separate the
    // parts of Mac paths. A name such as ".notes" passes.
    if (name !== name.trim() || /^\.{0,2}$|[/:]/.test(name)) return { refused: 'bad-name' }
    return { script: FINDER_NEW_FOLDER, argv: [checked.path, name] }
  },
  // `pathKey` drops the parent's final slash before the join: "/Users/me/" and "New" give
  // "/users/me/new", as does Finder's "/Users/me/New/".
  readback: (value, [parent = '', name]) => pathKey(value) === pathKey(`${pathKey(parent)}/${name}`),
}

const createNoteRow: ScriptTemplateRow = {
  id: 'notes.create',
  app: 'Notes',
  stakes: 'mutate',
  args: ['title', 'body?'],
  build({ title = '', body = '' }) {
    // Newlines are removed only from the tested copy of the body, so a body may have several
    // lines. The title is tested as it is.
    if (CONTROL_CHARACTER.test(title + body.replaceAll('\n', ''))) return { refused: 'control-character' }
    if (title.length > BATCH_TITLE_MAX || body.length > BATCH_BODY_MAX) return { refused: 'too-long' }
    if (!title.trim()) return { refused: 'missing-arg:title' }
    const batch = parseNativeBatch({ app: 'Notes', items: [{ title, body }] })
    return batch ? { batch } : { refused: 'bad-args' }
  },
}

const SCRIPT_TEMPLATES: readonly ScriptTemplateRow[] = [
  pathRow('finder.reveal', FINDER_REVEAL),
  pathRow('finder.open', FINDER_OPEN),
  ...playerRows('Spotify'),
  spotifyPlayUriRow,
  ...playerRows('Music'),
  newFolderRow,
  createNoteRow,
]

export const scriptTemplate = (id: string) => SCRIPT_TEMPLATES.find((row) => row.id === id)

const failed = (error: string): TemplateRunResult => ({ ok: false, verified: false, error })

async function runBuild(
  row: ScriptTemplateRow,
  build: Build,
  deps: TemplateDeps,
): Promise<TemplateRunResult> {
  if ('refused' in build) return failed(`refused:${build.refused}`)
  if ('batch' in build) {
    const { ok, completed, partialUnknown } = await deps.nativeBatch(build.batch)
    if (!ok) return failed(partialUnknown ? 'interrupted' : 'script-failed')
    return { ok, verified: completed === build.batch.items.length }
  }
  const { ok, out } = await deps.osascript(build.script, build.argv)
  if (!ok) return failed('script-failed')
  // The `s` flag lets a value span lines, and one final newline is left out of it.
  const value = /^ok:(.*?)\n?$/s.exec(out)?.[1]
  if (value === undefined) return { ok, verified: false }
  // A row without `readback` is never verified. Without `hasOutput` the spread adds nothing, so
  // `out` is absent.
  return { ok, verified: row.readback?.(value, build.argv) === true, ...(row.hasOutput && { out: value }) }
}

/** Runs a named script and reads its effect back. Never rejects. */
export async function runScriptTemplate(
  id: string,
  args: unknown,
  deps: TemplateDeps,
): Promise<TemplateRunResult> {
  const row = scriptTemplate(id)
  if (!row) return failed('unknown-template')
  // This check must come before the cast below, since `args` can be anything. Null and undefined
  // count as no arguments.
  const refused = argsRefusal(args ?? {}, row.args)
  const build = refused ? { refused } : row.build({ ...(args as Record<string, string>) }, deps.env)
  return runBuild(row, build, deps).catch(() => failed('script-failed'))
}
