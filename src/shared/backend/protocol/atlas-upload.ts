import type { AtlasEntry, AtlasKnowledgePack } from '../../atlas/document.ts'

/**
 * A "POST" to "desktop-atlas". The reply's `id` names the upload, which waits for a review. A refusal's `reason` says why,
 * and its `at` names the field.
 */
export type AtlasUpload =
  | {
      op: 'pack'
      pack: AtlasKnowledgePack
      /** The pack holds only texts, and no way to invoke a command. */
      readingOnly: boolean
      candidateCount: number
    }
  | { op: 'learnedPath'; entry: AtlasEntry }
