import type { Platform } from '../../platform/platform.ts'

/** Where a file of the "resources" folder may lie, in a packaged application and in a development build. */
export function resourceCandidates(
  { application, os: { path } }: Pick<Platform, 'application' | 'os'>,
  ...file: string[]
): string[] {
  const { application: source, resources } = application.paths
  return [
    // The system can't read files out of the packed archive.
    path.join(resources, 'app.asar.unpacked', 'resources'),
    path.join(source, 'resources'),
    path.join(path.dirname(source), 'resources'),
    path.join(resources, 'resources'),
    resources,
  ].map((folder) => path.join(folder, ...file))
}
