import type { OperatingSystem, ToolOptions } from './operating-system.ts'

/** Returns a system tool's output, or an empty string when it failed. */
export async function toolOutput(
  os: Pick<OperatingSystem, 'run'>,
  tool: string,
  args: readonly string[],
  options?: ToolOptions,
): Promise<string> {
  try {
    const { code, stdout } = await os.run(tool, args, options)
    return code === 0 ? stdout : ''
  } catch {
    return ''
  }
}

/** Returns whether a system tool exited successfully. */
export const toolSucceeds = (
  os: Pick<OperatingSystem, 'run'>,
  tool: string,
  args: readonly string[],
  options: ToolOptions,
): Promise<boolean> =>
  os.run(tool, args, options).then(
    ({ code }) => code === 0,
    () => false,
  )
