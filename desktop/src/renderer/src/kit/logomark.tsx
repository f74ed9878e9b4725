/**
 * The product's mark: a T of three facets. Small it is one colour on a 16 grid; above 16 px its facets
 * show, on a 24 grid, with a point at its upper right.
 */
export interface LogomarkProps {
  size?: number;
  className?: string;
  title?: string;
}

export function Logomark({ size = 16, className, title }: LogomarkProps) {
  const solid = size <= 16;
  return (
    <svg
      className={className}
      width={size}
      height={size}
      viewBox={solid ? "0 0 16 16" : "0 0 24 24"}
      data-mark={solid ? "solid" : "faceted"}
      {...(title ? { role: "img" } : { "aria-hidden": true })}
    >
      {title && <title>{title}</title>}
      {solid ? <SolidMark joined={size < 14} /> : <FacetedMark size={size} />}
    </svg>
  );
}

/** Two slits part the T. Under 14 px they would blur, so the upper one is closed. */
function SolidMark({ joined }: { joined: boolean }) {
  return (
    <g fill="var(--accent)">
      <path d="M1.6 2.2h12.8l-1.9 3.4H1.6z" />
      <path d="M6.2 6.5h3.6v3.8L6.2 8.4z" />
      <path d="m6.2 9.5 3.6 1.9v2.6H6.2z" />
      {joined && <path d="M6.2 5h3.6v2H6.2z" />}
    </g>
  );
}

function FacetedMark({ size }: { size: number }) {
  return (
    <>
      <path fill="var(--mark-top)" d="M2.6 4.4h17.2l-2.9 5.1H2.6z" />
      <path fill="var(--mark-mid)" d="M8.4 9.5h5.4v7.2l-5.4-3z" />
      <path fill="var(--mark-base)" d="m8.4 13.7 5.4 3v4.5H8.4z" />
      <LogomarkPoint size={size} />
    </>
  );
}

function LogomarkPoint({ size }: { size: number }) {
  if (size < 17) return null;
  const centre = { cx: 21.6, cy: 1.9, fill: "var(--torvel-point)" };
  if (size < 24) return <circle {...centre} r={1} data-reticle="point" />;
  const master = size > 32;
  return (
    <g data-reticle={master ? "master" : "small"}>
      <circle
        {...centre}
        r={1.45}
        fill="none"
        stroke="var(--torvel-point)"
        strokeWidth={master ? 0.4 : 0.5}
      />
      <circle {...centre} r={master ? 0.45 : 0.55} />
    </g>
  );
}
