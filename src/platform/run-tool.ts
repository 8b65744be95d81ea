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
  return new Promise((resolve, reject) => {
    const child = execFile(
      tool,
      args,
      {
        timeout: options.timeoutMs,
        maxBuffer: options.maxBytes ?? Number.POSITIVE_INFINITY,
        cwd: options.cwd,
        env: { ...(!options.cleanEnvironment && process.env), ...options.environment },
        signal: options.signal,
        // A tool may ignore a gentler signal, and its caller would wait for ever.
        killSignal: 'SIGKILL',
        windowsHide: true,
      },
      (error, stdout, stderr) => {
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
  })
}
