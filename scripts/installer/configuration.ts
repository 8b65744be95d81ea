import type { Configuration } from 'electron-builder'

const APP_ID = 'com.jarn.desktop'

const CALENDARS = 'Jarn answers questions about your calendar and adds events.'
const REMINDERS = 'Jarn answers questions about your reminders and adds new ones.'
const FOLDERS = 'Jarn finds and reads files there when you ask about them.'

/** What macOS shows when it asks the user for an access. Without these texts it refuses without a question. */
const USAGE = {
  NSMicrophoneUsageDescription: 'Jarn listens while you hold its keys or talk to it.',
  NSAudioCaptureUsageDescription: 'Jarn listens to what this Mac plays when you ask about it.',
  NSAppleEventsUsageDescription: 'Jarn operates other apps when you ask it to.',
  // macOS 13 knows only the short names, and later versions only the others.
  NSCalendarsUsageDescription: CALENDARS,
  NSCalendarsFullAccessUsageDescription: CALENDARS,
  NSRemindersUsageDescription: REMINDERS,
  NSRemindersFullAccessUsageDescription: REMINDERS,
  NSContactsUsageDescription: 'Jarn looks up the people whom you mention.',
  NSDocumentsFolderUsageDescription: FOLDERS,
  NSDesktopFolderUsageDescription: FOLDERS,
  NSDownloadsFolderUsageDescription: FOLDERS,
  // For the folders of iCloud Drive, Dropbox, OneDrive and Google Drive.
  NSFileProviderDomainUsageDescription: FOLDERS,
}

interface InstallerOptions {
  /** The folder with the built application, from the project's root. */
  build: string
  /** A picture of 1024 pixels. */
  icon: string
  environment: NodeJS.ProcessEnv
}

/** Describes the packages for electron-builder. */
export function installerConfiguration({ build, icon, environment }: InstallerOptions): Configuration {
  const updates = environment.JARN_UPDATE_URL
  const isSigned = Boolean(environment.CSC_LINK || environment.CSC_NAME)
  return {
    appId: APP_ID,
    extraMetadata: {
      // On Windows the application can read its identifier nowhere else.
      jarnAppId: APP_ID,
      // Without one, Windows shows the makers of Electron as those of the program.
      author: { name: 'Jarn' },
    },
    // The updater knows by the folder's name that an application was started from here.
    directories: { output: 'out/dist' },
    // The patterns must come first: electron-builder adds package.json and the installed packages to the first entry.
    files: [
      ...['resources/**', '!resources/*.sources.txt', '!**/node_modules/**/*.{ts,mts,cts,map,md,markdown}'],
      // Only its character maps, its decoders and the build for Node are used.
      '!**/node_modules/pdfjs-dist/{build,iccs,image_decoders,standard_fonts,types,web}/**',
      '!**/node_modules/pdfjs-dist/legacy/{image_decoders,web}/**',
      '!**/node_modules/pdfjs-dist/legacy/build/*.{min,renderer,sandbox}*',
      '!**/node_modules/pdfjs-dist/wasm/{quickjs*,*_fallback.js}',
      // Only the build that holds its WebAssembly is used.
      '!**/node_modules/libheif-js/{libheif/**,libheif-wasm/{libheif.*,*.mjs}}',
      {
        from: build,
        to: 'out',
        // Without what belongs to the practice Mac.
        filter: ['main/**', '!main/{chromium,utility-port}.js', 'preload/electron.cjs', 'renderer/**'],
      },
    ],
    // The system can neither start nor load files that are inside the archive.
    asarUnpack: [
      'resources/**',
      '**/node_modules/{@img,@lydell,@napi-rs,@vscode}/**',
      // The worker that reads documents, and the packages that it loads (src/main/documents/in-worker.ts).
      '**/document-worker.mjs',
      '**/node_modules/{heic-decode,libheif-js,read-excel-file,fflate,mammoth}/**',
    ],
    // Every native package brings finished binaries.
    npmRebuild: false,
    electronFuses: {
      // On Windows a pseudo-terminal starts a script of its own in this way when it ends.
      runAsNode: true,
      grantFileProtocolExtraPrivileges: false,
      enableCookieEncryption: true,
      onlyLoadAppFromAsar: true,
      enableNodeCliInspectArguments: false,
    },
    protocols: { name: 'Jarn', schemes: ['jarn'] },
    publish: updates ? { provider: 'generic', url: updates } : null,
    mac: {
      target: ['dmg', 'zip'],
      icon,
      // Jarn lives in the menu bar, not in the Dock.
      extendInfo: { ...USAGE, LSUIElement: true },
      // Macs with Apple's processors start no program without a signature, so an unsigned build gets one without a name.
      // Apple refuses to check that one.
      ...(isSigned ? {} : { identity: '-', notarize: false }),
      // It loads only libraries that the same team has signed.
      hardenedRuntime: isSigned,
      entitlements: 'build/entitlements.plist',
      entitlementsInherit: 'build/entitlements.plist',
    },
    win: { target: 'nsis', icon },
  }
}
