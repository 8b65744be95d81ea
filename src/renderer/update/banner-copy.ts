/*
 * Turns an updater state into the words and buttons of the update banner. The checks run from the
 * most to the least pressing case: a manual download, a failure, a download under way, then a
 * ready update. The first match decides, so their order is part of the behaviour.
 */
import type { UpdaterState } from '../../shared/ipc/updates.ts'

interface BannerCopy {
  title: string
  line: string
}

interface BannerContent extends BannerCopy {
  /** What the main button offers; without one there is nothing to do but wait. */
  action?: string
  /** The button that closes the banner. */
  close: string
}

/**
 * An empty version counts as none.
 */
const nameOf = (version: string | undefined, otherwise: string) => (version ? `Jarn ${version}` : otherwise)

function updateFailureCopy(failure: UpdaterState['failure'], version?: string): BannerCopy {
  const name = nameOf(version, 'The update')
  if (failure === 'install') {
    return {
      title: `${name} could not restart into the update`,
      line: 'Try again now, or it installs the next time Jarn quits.',
    }
  }
  return {
    title: `${name} did not install`,
    line: 'Try again to download it once more. Jarn keeps working on this version.',
  }
}

/**
 * A required update leaves the version out of its title. Running background work changes only the
 * line.
 */
function updateReadyCopy(
  required: boolean,
  version: string | undefined,
  backgroundWork: boolean,
): BannerCopy {
  const stops = 'Restarting stops your background tasks.'
  if (required) {
    return { title: 'Update required', line: backgroundWork ? stops : 'Restart Jarn to keep going.' }
  }
  return {
    title: `${nameOf(version, 'A new version of Jarn')} is ready`,
    line: backgroundWork ? stops : 'Restart to finish updating.',
  }
}

export function bannerContent(state: UpdaterState): BannerContent {
  const { phase, version, failure, manual, required = false, installQueued, backgroundWork } = state
  // This wins over a failure and over every phase, because the user has to fetch the update by
  // hand.
  if (manual) {
    return {
      title: required ? 'Update required' : `${nameOf(version, 'A new version of Jarn')} is available`,
      line: required ? 'Download the new version to keep going.' : 'Download it to finish updating.',
      action: 'Download',
      close: 'Later',
    }
  }
  if (failure) return { ...updateFailureCopy(failure, version), action: 'Try again', close: 'Later' }
  // Every phase but `downloaded` reads as a download, `idle` and `checking` included. Without an
  // action there is only the button to hide the banner.
  if (phase !== 'downloaded') {
    return {
      title: `Downloading ${nameOf(version, 'the update')}`,
      line: 'You can go on working.',
      close: 'Hide',
    }
  }
  const ready = updateReadyCopy(required, version, backgroundWork)
  // The restart is already asked for, so the title stays but the action goes, and this line also
  // replaces the background task warning.
  if (installQueued) {
    return { title: ready.title, line: 'Jarn restarts as soon as it has nothing to do.', close: 'OK' }
  }
  return { ...ready, action: 'Restart', close: 'Later' }
}
