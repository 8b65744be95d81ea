import type { ToolOptions, ToolResult } from './operating-system.ts'

/**
 * Runs a program without a shell, so that no argument is ever read as a command. It also runs in a worker from its
 * source text, so it can use nothing outside itself.
 */
export function runTool(
  tool: string,
  args: readonly string[],
  options: ToolOptions = {},
): Promise<ToolResult> {
  const { execFile } = process.getBuiltinModule('node:child_process')
  const { timeoutMs } = options
  let timer: NodeJS.Timeout | undefined
  return new Promise((resolve, reject) => {
    const child = execFile(
      tool,
      args,
      {
        maxBuffer: options.maxBytes ?? Number.POSITIVE_INFINITY,
        cwd: options.cwd,
        env: { ...(!options.cleanEnvironment && process.env), ...options.environment },
        signal: options.signal,
        // A tool may ignore a gentler signal, and its caller would wait for ever.
        killSignal: 'SIGKILL',
        windowsHide: true,
      },
      (error, stdout, stderr) => {
        clearTimeout(timer)
        const code = error?.code ?? null
        if (typeof code === 'string') reject(error)
        else if (error?.killed) {
          reject(Object.assign(new Error(`${tool} ran out of time`), { code: 'ETIMEDOUT', stdout, stderr }))
        } else if (error?.signal) resolve({ code: null, signal: error.signal, stdout, stderr })
        else resolve({ code: error ? code : 0, stdout, stderr })
      },
    )
    // Many tools exit without reading all their input.
    child.stdin?.on('error', () => {})
    child.stdin?.end(options.input)

    function kill(): void {
      // A process that the tool has started may hold these open.
      child.stdout?.destroy()
      child.stderr?.destroy()
      child.kill('SIGKILL')
    }
    if (!timeoutMs) return
    const arm = () => {
      clearTimeout(timer)
      const dueAt = performance.now() + timeoutMs
      timer = setTimeout(() => {
        // A timer that fires late was held up, for example by a sleep of the computer, and so was the tool.
        if (performance.now() - dueAt > 200) timer = setTimeout(kill, timeoutMs)
        else kill()
      }, timeoutMs)
    }
    arm()
    if (options.isSilenceLimited) for (const output of [child.stdout, child.stderr]) output?.on('data', arm)
  })
}
