import type { SyntheticEvent } from 'react';
import type { HtmlProps } from './HtmlView';

/** A page wider than the screen is made to fit, as the phone's own view does it. */
function fit({ currentTarget: frame }: SyntheticEvent<HTMLIFrameElement>) {
  const page = frame.contentDocument?.documentElement;
  if (page && page.scrollWidth > frame.clientWidth)
    page.style.zoom = String(frame.clientWidth / page.scrollWidth);
}

/** The page's own scripts stay off: "allow-same-origin" only lets it be measured. */
export const HtmlView = ({ html, title }: HtmlProps) => (
  <iframe
    title={title}
    sandbox="allow-same-origin"
    srcDoc={html}
    onLoad={fit}
    style={{ flex: 1, border: 0, backgroundColor: '#ffffff' }}
  />
);
