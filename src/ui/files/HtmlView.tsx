import { WebView } from 'react-native-webview';

export interface HtmlProps {
  html: string;
  title: string;
}

/** Pages come from mails and attachments: they may show what they like, and run nothing. */
export const HtmlView = ({ html }: HtmlProps) => (
  <WebView
    source={{ html }}
    originWhitelist={['*']}
    javaScriptEnabled={false}
    allowFileAccess={false}
    style={{ flex: 1 }}
  />
);
