import type { OperatingSystem, ToolOptions } from '../../../platform/operating-system.ts'

/** What a tool of the system printed; empty when it failed. */
export async function toolOutput(
  os: Pick<OperatingSystem, 'run'>,
  tool: string,
  args: readonly string[],
  options: ToolOptions,
): Promise<string> {
  try {
    const { code, stdout } = await os.run(tool, args, options)
    return code === 0 ? stdout : ''
  } catch {
    return ''
  }
}
