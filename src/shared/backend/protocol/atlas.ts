import type { AtlasDocument } from '../../atlas/document.ts'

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
