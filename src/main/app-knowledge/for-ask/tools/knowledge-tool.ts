/** The subjects of a tool's documentation pages. */
export type DocsSubject = 'shortcuts' | 'urlScheme' | 'cli' | 'scripting' | 'help'

/** An application or web tool of which Jarn may know commands and documentation. */
export interface KnowledgeTool {
  /** Lower-case letters, digits and hyphens. */
  id: string
  /** The name that is shown. */
  name: string
  /** What people call it, as lower-case words. */
  names: readonly string[]
  /** Further names under which the system reports its application. */
  frontNames?: readonly string[]
  bundleId?: string
  /** The ids of other versions and editions. */
  bundleIds?: readonly string[]
  /** The https origin of a web tool. */
  origin?: string
  /** `resources/tool-packs` has a knowledge pack for it. */
  toolPack?: true
  /** Its maker's documentation pages. Docs are read from the hosts of these addresses only. */
  docs?: Readonly<Partial<Record<DocsSubject, string>>>
}
