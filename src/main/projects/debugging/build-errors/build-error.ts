export interface BuildError {
  kind: /** An import names a file that does not exist. */
    | 'missing-file'
    /** A package is not installed. */
    | 'missing-module'
    /** An environment variable is not set. */
    | 'env'
    /** A type checker's diagnostic. */
    | 'ts'
    /** A bundler's error. */
    | 'esbuild'
    /** A framework's banner, and what follows it. */
    | 'next'
    | 'syntax'
    | 'unknown'
  message: string
  /** For a missing file, the file that imports it. */
  file?: string
  line?: number
  column?: number
  /** The missing file or package, as the import names it. */
  specifier?: string
}
