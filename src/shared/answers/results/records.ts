export type ResultBlock =
  | { kind: 'paragraph' | 'heading'; text: string }
  /** Only a task's result keeps the marker. */
  | { kind: 'bullet'; text: string; marker?: string }
  | { kind: 'code'; text: string; language: string }

/** A file or a page that a result points to. */
export interface ResultArtifact {
  title: string
  /** An absolute path, or a web address. */
  target: string
  kind: 'file' | 'web'
}

export interface ParsedResult {
  blocks: ResultBlock[]
  artifacts: ResultArtifact[]
}

export type InlinePart =
  | { kind: 'text' | 'strong' | 'code' | 'em'; text: string }
  | { kind: 'link'; text: string; artifact: ResultArtifact }
