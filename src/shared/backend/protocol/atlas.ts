import type { AtlasDocument, AtlasEntry, AtlasKnowledgePack } from '../../atlas/document.ts'

/** What the service offers at present. */
export interface AtlasCapabilities {
  /** It searches the web for documentation pages. */
  docsSearch: boolean
}

/**
 * "desktop-atlas", GET: what is known of the applications and sites in the query. Each `app` is a bundle id, "@"
 * and a version; each `origin` is an https origin.
 */
export interface AtlasReply extends AtlasDocument {
  capabilities: AtlasCapabilities
}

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
