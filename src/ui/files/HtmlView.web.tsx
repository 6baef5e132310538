import type { SyntheticEvent } from 'react';
import type { HtmlViewProps } from './HtmlView';

/** A page wider than the screen is made to fit, as the phone's own view does it; its links open in a tab of their own. */
function fitAndOpenLinksOutside({ currentTarget: frame }: SyntheticEvent<HTMLIFrameElement>) {
  const page = frame.contentDocument?.documentElement;
  if (!page) return;
  if (page.scrollWidth > frame.clientWidth) page.style.zoom = String(frame.clientWidth / page.scrollWidth);
  for (const link of page.querySelectorAll('a[href]')) {
    const href = link.getAttribute('href')!;
    // Without an address of its own the page would look for its places in the app's.
    if (href.startsWith('#')) link.setAttribute('href', `about:srcdoc${href}`);
    else link.setAttribute('target', '_blank');
    link.setAttribute('rel', 'noopener noreferrer');
  }
}

/** The page's own scripts stay off: "allow-same-origin" only lets it be measured. */
export const HtmlView = ({ html, title }: HtmlViewProps) => (
  <iframe
    title={title}
    sandbox="allow-same-origin allow-popups allow-popups-to-escape-sandbox"
    srcDoc={html}
    onLoad={fitAndOpenLinksOutside}
    style={{ flex: 1, border: 0, backgroundColor: '#ffffff' }}
  />
);
