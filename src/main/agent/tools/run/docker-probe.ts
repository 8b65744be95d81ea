const DOCKER_READ =
  /^(?:\/usr\/local\/bin\/|\/opt\/homebrew\/bin\/|\/usr\/bin\/|\/bin\/)?docker(?:\.exe)? (info|ps)(?: (\S+))?$/i

/** The arguments of the Docker read that a line asks for. */
export function dockerProbeFor(line: string): { args: string[]; label: string } | undefined {
  const [, verb, option] = DOCKER_READ.exec(line.trim().replace(/[ \t]+/g, ' ')) ?? []
  const args = [verb?.toLowerCase() ?? '', ...(option ? ['-a'] : [])]
  if (!verb || (option && !(args[0] === 'ps' && /^(?:-a|--all)$/.test(option)))) return undefined
  return { args, label: `docker ${args.join(' ')}` }
}
