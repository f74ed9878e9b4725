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

/** Under 14 px a further bar keeps the middle joined to the top. */
function SolidMark({ joined }: { joined: boolean }) {
  return (
    <g fill="var(--accent)">
      <path d="M1.6 2.4h12.8l-2 3.2H3.6z" />
      <path d="M6.2 6.4h3.6v4.2H6.2z" />
      <path d="M6.2 11.4h3.6l-1.8 2.8z" />
      {joined && <path d="M6.2 5.2h3.6v1.6H6.2z" />}
    </g>
  );
}

function FacetedMark({ size }: { size: number }) {
  return (
    <>
      <path fill="var(--mark-top)" d="M2.4 4.2h17.2l-2.9 4.6H5.3z" />
      <path fill="var(--mark-mid)" d="M8.4 9.6h5.2v6.2H8.4z" />
      <path fill="var(--mark-base)" d="M8.4 16.6h5.2L11 21.4z" />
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
