import type { SyntheticEvent } from 'react';
import type { HtmlViewProps } from './HtmlView';

/** Shrinks a loaded page that is wider than the frame, and makes its links open in a new tab. Opens none itself. */
function fitAndOpenLinksOutside({ currentTarget: frame }: SyntheticEvent<HTMLIFrameElement>): void {
  const page = frame.contentDocument?.documentElement;
  if (!page) return;
  if (page.scrollWidth > frame.clientWidth) page.style.zoom = String(frame.clientWidth / page.scrollWidth);
  for (const link of page.querySelectorAll('a[href]')) {
    const href = link.getAttribute('href')!;
    // The page has no address of its own, so a link to a place within it would lead into the app.
    if (href.startsWith('#')) link.setAttribute('href', `about:srcdoc${href}`);
    else link.setAttribute('target', '_blank');
    link.setAttribute('rel', 'noopener noreferrer');
  }
}

/** Shows a page from a mail or attachment. It can't run scripts; "allow-same-origin" only lets the app measure it. */
export const HtmlView = ({ html, title }: HtmlViewProps) => (
  <iframe
    title={title}
    sandbox="allow-same-origin allow-popups allow-popups-to-escape-sandbox"
    srcDoc={html}
    onLoad={fitAndOpenLinksOutside}
    style={{ flex: 1, border: 0, backgroundColor: '#ffffff' }}
  />
);
