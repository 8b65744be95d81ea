import type { OperatingSystem } from '../../../platform/operating-system.ts'

const LOOKUP = { timeoutMs: 3000 }

/** The name of the app that has switched on secure keyboard input, or null. Never rejects. */
export async function resolveSecureInputHolder(
  os: Pick<OperatingSystem, 'name' | 'run'>,
): Promise<string | null> {
  if (os.name !== 'darwin') return null
  try {
    const registry = await os.run('/usr/sbin/ioreg', ['-l', '-d', '1', '-w', '0'], LOOKUP)
    const pid = /"kCGSSessionSecureInputPID"\s*=\s*([1-9]\d*)/.exec(registry.stdout)?.[1]
    if (!pid) return null
    const path = (await os.run('/bin/ps', ['-p', pid, '-o', 'comm='], LOOKUP)).stdout.trim()
    // The outermost bundle is the app; a helper's bundle is inside it.
    const name = /([^/]+)\.app\//.exec(path)?.[1] ?? path.split('/').at(-1)
    return name && name.toLowerCase() !== 'loginwindow' ? name : null
  } catch {
    return null
  }
}
