import { type ReactNode, useState } from 'react'

interface PictureProps {
  src: string | null
  size: number
  className?: string
  /** Drawn without an address, and when the image fails to load. */
  fallback?: ReactNode
}

/** A decorative square image that never shows as broken. A new address is tried afresh. */
export function Picture({ src, size, className, fallback = null }: PictureProps) {
  const [failed, setFailed] = useState<string>()
  if (!src || src === failed) return fallback
  return (
    <img
      src={src}
      alt=""
      width={size}
      height={size}
      draggable={false}
      referrerPolicy="no-referrer"
      className={className}
      onError={() => setFailed(src)}
    />
  )
}
