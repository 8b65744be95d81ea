import type { UpdateRelease } from '../../platform/update-client.ts'

/** Why the feed's files are refused. */
type FileRefusal = 'no_feed_url' | 'web_installer' | 'file_url' | 'file_name'

/** A plain file name that can't escape the folder or name a hidden file. */
export const INSTALLER_FILE_NAME = /^[A-Za-z0-9][A-Za-z0-9 ._()+-]*\.exe$/

interface ReleaseFile {
  url?: unknown
  sha512?: unknown
}

/** A release has either a list of files or a single path. */
function filesOf({ files, path, sha512 }: UpdateRelease): ReleaseFile[] {
  return Array.isArray(files) && files.length > 0 ? files : [{ url: path, sha512 }]
}

/** Validates the installer's address, which must be in the feed's own folder. */
export function updateFileRefusal(release: UpdateRelease, feedUrl: string | undefined): FileRefusal | null {
  if (!feedUrl) return 'no_feed_url'
  try {
    const folder = new URL(feedUrl)
    if (!folder.pathname.endsWith('/')) folder.pathname += '/'
    if (release.packages) return 'web_installer'
    for (const { url } of filesOf(release)) {
      if (typeof url !== 'string' || url === '') return 'file_url'
      const { protocol, origin, pathname } = new URL(url, folder)
      if (protocol !== folder.protocol || origin !== folder.origin || !pathname.startsWith(folder.pathname)) {
        return 'file_url'
      }
      const name = decodeURIComponent(pathname.slice(pathname.lastIndexOf('/') + 1))
      if (!INSTALLER_FILE_NAME.test(name)) return 'file_name'
    }
    return null
  } catch {
    return 'file_url'
  }
}

/** The checksum by which the feed lists the Windows installer for this processor. */
export function feedInstallerSha512(
  release: UpdateRelease,
  architecture: string = process.arch,
): string | undefined {
  const installers = filesOf(release).filter(
    (file) => typeof file?.url === 'string' && /\.exe$/i.test(file.url.replace(/[?#].*$/s, '')),
  )
  const { sha512 } =
    installers.find(({ url }) => (url as string).includes(architecture)) ?? installers[0] ?? {}
  return typeof sha512 === 'string' && sha512 !== '' ? sha512 : undefined
}
