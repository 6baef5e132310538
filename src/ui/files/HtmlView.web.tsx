import type { HtmlProps } from './HtmlView';

export const HtmlView = ({ html, title }: HtmlProps) => (
  <iframe title={title} sandbox="" srcDoc={html} style={{ flex: 1, border: 0, backgroundColor: '#ffffff' }} />
);
