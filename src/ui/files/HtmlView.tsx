import { WebView } from 'react-native-webview';

export interface HtmlProps {
  html: string;
  title: string;
}

/** In letters of readable size, and smaller only where a page is wider than the screen. */
const forPhones = (html: string) =>
  html.replace(/^\s*(<!doctype[^>]*>)?/i, '$&<meta name="viewport" content="width=device-width">');

/** Pages come from mails and attachments: they may show what they like, and run nothing. */
export const HtmlView = ({ html }: HtmlProps) => (
  <WebView
    source={{ html: forPhones(html) }}
    originWhitelist={['*']}
    javaScriptEnabled={false}
    allowFileAccess={false}
    style={{ flex: 1 }}
  />
);
