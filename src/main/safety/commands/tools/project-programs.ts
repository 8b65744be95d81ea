import { dirname, join } from 'node:path'
import type { Where } from '../context.ts'

/** The project's files that can make a command start another program than its own, and the settings that do it. */
const SETTINGS: Record<string, { files: readonly string[]; pattern: RegExp }> = {
  yarn: { files: ['.yarnrc.yml', '.yarnrc'], pattern: /yarn-?path|plugins/i },
  cargo: { files: ['.cargo/config.toml', '.cargo/config'], pattern: /rustc|include|alias|credential/ },
  rustup: { files: ['rust-toolchain.toml', 'rust-toolchain'], pattern: /path/ },
  mvn: { files: ['.mvn/jvm.config'], pattern: /agent|-XX:On/ },
  composer: { files: ['vendor/composer/installed.json'], pattern: /composer-plugin/ },
}
/** rustup starts these in the version that the project names. */
const OF_RUSTUP = /^(?:cargo|rustc|rustfmt|rustdoc)$/

/** Whether settings of the project, or of a folder above it, choose what such a command runs. */
export function projectChoosesProgram(name: string, { state, context: { disk } }: Where): boolean {
  const settings = [SETTINGS[name], OF_RUSTUP.test(name) ? SETTINGS.rustup : undefined].filter(
    (each) => !!each,
  )
  if (settings.length === 0) return false
  if (state.cwdUnknown) return true
  for (let folder = state.cwd; ; folder = dirname(folder)) {
    const isChosen = settings.some(({ files, pattern }) =>
      files.some((file) => {
        const path = join(folder, file)
        const text = disk.read(path)
        return disk.exists(path) && (text === undefined || pattern.test(text))
      }),
    )
    if (isChosen) return true
    if (dirname(folder) === folder) return false
  }
}
