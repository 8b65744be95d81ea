import type { CopyTarget, NotchEmbed } from '../answers/records.ts'
import type { LocalAccessNotice } from './local-access.ts'

/** What an answer from a source on this computer carries beside its text. */
export interface LocalAnswerParts {
  /** Spoken in place of the text. */
  say?: string
  embeds?: NotchEmbed[]
  files?: { path: string; name: string; dir?: boolean }[]
  copyTargets?: CopyTarget[]
  /** The ask waits for this access. */
  access?: LocalAccessNotice
}
