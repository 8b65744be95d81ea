import { join } from 'node:path'

const EXTENSIONS = ['.js', '.jsx', '.ts', '.tsx', '.mjs', '.cjs', '.vue', '.svelte', '.json', '.css']

/** The files that an import of this path can mean: it may lack its ending, and TypeScript names the compiled file. */
export const importCandidates = (path: string): string[] => [
  path,
  ...EXTENSIONS.map((extension) => path + extension),
  ...EXTENSIONS.map((extension) => join(path, `index${extension}`)),
  ...(/\.jsx?$/.test(path) ? ['.ts', '.tsx'].map((extension) => path.replace(/\.jsx?$/, extension)) : []),
]
