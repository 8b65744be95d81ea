import { CHAT_LINES } from '../../demos/chat/lines.ts'
import { SHEET_LINES } from '../../demos/sheet/lines.ts'
import { TABLE_LINES } from '../../demos/table/lines.ts'
import { SCENE_LINES } from './scene-lines.ts'

/** Everything that the stage says, by the id of the line. */
export const STAGE_LINES = { ...SCENE_LINES, ...CHAT_LINES, ...SHEET_LINES, ...TABLE_LINES } as const

export type StageLineId = keyof typeof STAGE_LINES
