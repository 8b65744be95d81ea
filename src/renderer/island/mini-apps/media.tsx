/*
 * Draws a media item with artwork, title, source and duration. Nothing is played here: the Play
 * button passes the item's address to `onOpenUrl`, and the progress bar shows the figure that the
 * embed came with.
 */
import { Music } from 'lucide-react'
import { Picture } from '../../shared/icons/picture.tsx'
import { ProgressBar } from '../tiles/agent-plan.tsx'
import { joined } from '../visuals/labels.ts'
import { Pill } from '../visuals/pill.tsx'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

export function MediaMiniApp({ embed, actions }: MiniAppProps<'media'>) {
  // A missing image becomes `null` for `Picture`, with the note icon as its fallback. `progress`
  // has no default, so that 0 still draws an empty bar while a missing value draws none.
  const { title, artist, album, source, duration, imageUrl = null, progress } = embed
  const artwork = (
    <span className={styles.artwork}>
      <Picture src={imageUrl} size={44} fallback={<Music size={20} aria-hidden="true" />} />
    </span>
  )
  return (
    <>
      <Head lead={artwork} title={title} lines={[joined(artist, album)]}>
        <Pill>{source}</Pill>
        <Pill>{duration}</Pill>
        <OpenButton tone="ink" url={embed.url} actions={actions}>
          Play
        </OpenButton>
      </Head>
      {progress !== undefined && <ProgressBar aria-label="Played" percent={progress} />}
    </>
  )
}
