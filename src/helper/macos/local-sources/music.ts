/*
 * Plays music by handing the query, both as trimmed text and as search terms, to the Music script;
 * a query without words is refused before control is requested.
 */
import { textOr } from '../../../shared/util/json.ts'
import type { Control } from './control.ts'
import { type Op, searchTerms } from './op.ts'
import type { RunScript } from './run-script.ts'
import { MUSIC_SCRIPT } from './scripts/music.ts'

export const createMusicOps = (runScript: RunScript, control: Control): Record<string, Op> => ({
  async music_play({ query, kind }) {
    const terms = searchTerms(query)
    await control.need('music')
    return (await runScript(MUSIC_SCRIPT, 'play', { query: textOr(query, '').trim(), terms, kind })) as object
  },
})
