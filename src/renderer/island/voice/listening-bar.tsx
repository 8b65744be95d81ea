/*
 * Shows the strip of a spoken turn, from recording through to the optional review of the
 * transcript. `ListeningBar` derives everything from `mirror`: whether the turn still records,
 * which words to show and which hint stands in for them. The words go to a line that scrolls by
 * itself or, in review, to a field whose text ends the turn through `endVoice`.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import type { IslandState } from '../../../shared/island/state.ts'
import { useAppIcon } from '../../shared/icons/app-icon.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { Composer } from '../controls/reply-field.tsx'
import { Strip } from '../controls/strip.tsx'
import { ToolLogo } from '../tiles/tool-tile.tsx'
import { VoiceBeam } from './beam/voice-beam.tsx'
import { StopTalkingButton } from './stop-talking-button.tsx'
import styles from './voice.module.css'
import { Wave } from './wave.tsx'

const DRAWING_HINT = 'Drawing. Pause to talk.'

interface LiveLineProps {
  words: string
  hint: string
  /** The app that the ask is aimed at. */
  app: string | undefined
}

/** Keeps the newest words in view and fades the start of a line that is too long. */
function LiveLine({ words, hint, app }: LiveLineProps) {
  const line = useRef<HTMLParagraphElement>(null)
  const icon = useAppIcon(app)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the words and the icon decide the width
  useLayoutEffect(() => {
    const element = line.current!
    // The browser limits this to the largest possible offset, which shows the end of the line. A
    // layout effect does it before the paint, so the old position does not flash up.
    element.scrollLeft = element.scrollWidth
    // The spare pixel absorbs the rounding of the two widths.
    element.dataset.trimmed = String(element.scrollWidth > element.clientWidth + 1)
  }, [words, icon])
  return (
    <div className={styles.live}>
      {app && icon && (
        <span role="img" aria-label={app} title={app}>
          <ToolLogo app={{ kind: 'app', name: app }} />
        </span>
      )}
      <p ref={line} role="status" className={styles.liveLine} data-hint={!words}>
        {words || hint}
      </p>
    </div>
  )
}

function ReviewField({ transcript }: { transcript: string }) {
  // Undefined until the first edit, so a transcript that still changes keeps showing. After that
  // the user's text wins, even when it is empty, because `??` does not replace an empty string.
  const [edited, setEdited] = useState<string>()
  return (
    <Composer
      autoFocus
      label="What Jarn heard"
      value={edited ?? transcript}
      onChange={setEdited}
      onSend={(reply) => void window.jarnIsland.endVoice(reply.trim())}
    />
  )
}

interface ListeningBarProps {
  mirror: IslandState
  onClose(): void
  onSize(height: number): void
}

export function ListeningBar({ mirror, onClose, onSize }: ListeningBarProps) {
  const { level = 0, review, heard, realtime, drawing, targetApp, transcriptBy } = mirror
  // Once this is false, the stop button goes and the beam fades, while the strip stays for the
  // review or the wait.
  const recording = !review && !heard
  const hint = drawing ? DRAWING_HINT : 'Listening…'
  // An empty partial falls through to the transcript, hence `||`. A transcript by `jarn` is not
  // what the user said, so it counts as no words and the hint shows.
  const words = realtime?.userPartial || (transcriptBy === 'jarn' ? '' : (mirror.transcript ?? ''))
  const trail = (
    <>
      {recording && (
        <StopTalkingButton className={styles.stopTalking}>
          <Wave level={level} />
        </StopTalkingButton>
      )}
      <IconButton small label="Close" onClick={onClose}>
        <XIcon />
      </IconButton>
    </>
  )
  return (
    <>
      <VoiceBeam level={level} active={recording} />
      <Strip label="Listening" trail={trail} onSize={onSize}>
        {review ? (
          <ReviewField transcript={words} />
        ) : (
          <LiveLine words={words} hint={heard ? 'One moment…' : hint} app={targetApp ?? undefined} />
        )}
      </Strip>
    </>
  )
}
