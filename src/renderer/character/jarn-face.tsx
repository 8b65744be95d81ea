interface JarnFaceProps {
  /** Shows the face glad. */
  happy?: boolean
}

/** Jarn's face, as large as the place it is put in. */
export function JarnFace({ happy = false }: JarnFaceProps) {
  return (
    <svg className={happy ? 'face happy' : 'face'} viewBox="0 0 70 70" aria-hidden="true">
      <defs>
        <linearGradient id="jarn-fur" x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor="#9cc0ff" />
          <stop offset="1" stopColor="#5a8af0" />
        </linearGradient>
      </defs>
      <g fill="url(#jarn-fur)">
        <circle cx="16" cy="16" r="11" />
        <circle cx="54" cy="16" r="11" />
      </g>
      <g fill="#dbe8ff">
        <circle cx="16" cy="16" r="5.5" />
        <circle cx="54" cy="16" r="5.5" />
      </g>
      <path fill="url(#jarn-fur)" d="M35 10c17 0 30 10 30 28.5S52 65 35 65 5 57 5 38.5 18 10 35 10Z" />
      <ellipse cx="35" cy="46.5" rx="15" ry="11.5" fill="#e8f0ff" />
      <g className="eyes" fill="#14213d">
        <ellipse cx="23.5" cy="33" rx="3.3" ry="4.6" />
        <ellipse cx="46.5" cy="33" rx="3.3" ry="4.6" />
      </g>
      <g className="glad-eyes" fill="none" stroke="#14213d" strokeWidth="3" strokeLinecap="round">
        <path d="M19 34.5q4.5-6 9 0" />
        <path d="M42 34.5q4.5-6 9 0" />
      </g>
      <ellipse cx="35" cy="42" rx="3.4" ry="2.5" fill="#14213d" />
      <path d="M29 47.5q6 6 12 0" fill="none" stroke="#14213d" strokeWidth="2.4" strokeLinecap="round" />
    </svg>
  )
}
