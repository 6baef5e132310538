/** Settings of the build; Metro writes EXPO_PUBLIC_… values into the bundle. .env.example explains them. */
export const appinfo = {
  VERSION: process.env.EXPO_PUBLIC_VERSION!,
  /** Compared with the lowest build that the server accepts. */
  BUILD: Number(process.env.EXPO_PUBLIC_BUILD),
  /** Key for maps and geocoding. */
  apiKey: process.env.EXPO_PUBLIC_MAPS_KEY ?? '',
  serviceDomain: process.env.EXPO_PUBLIC_SERVICE_DOMAIN || 'nuv.example',
  lanPrefix: process.env.EXPO_PUBLIC_LAN_PREFIX || '192.168.1.',
  proofPrefix: process.env.EXPO_PUBLIC_PROOF_PREFIX || '',
  proofSuffix: process.env.EXPO_PUBLIC_PROOF_SUFFIX || '',
  /** Login of the demo company. It isn't offered without a member code. */
  demo: {
    uye_kodu: process.env.EXPO_PUBLIC_DEMO_MEMBER ?? '',
    user_name: process.env.EXPO_PUBLIC_DEMO_USER ?? '',
    password: process.env.EXPO_PUBLIC_DEMO_PASSWORD ?? '',
  },
  mailingListUrl: process.env.EXPO_PUBLIC_MAILING_LIST_URL || '',
  mailingListAuthorization: process.env.EXPO_PUBLIC_MAILING_LIST_AUTH || '',
  /** Android package of the payment app: that of master servers, and that of all others. */
  paymentTerminalPackage: process.env.EXPO_PUBLIC_PAYMENT_TERMINAL || '',
  paymentTerminalDemoPackage: process.env.EXPO_PUBLIC_PAYMENT_TERMINAL_DEMO || '',
  /** Folder with the banks' pictures, ending with a slash. */
  bankIconsUrl: process.env.EXPO_PUBLIC_BANK_ICONS_URL || '',
  /** Folder with the delivery platforms' logos, ending with a slash. */
  platformIconsUrl: process.env.EXPO_PUBLIC_PLATFORM_ICONS_URL || '',
  chatIconsUrl: process.env.EXPO_PUBLIC_CHAT_ICONS_URL || '',
} as const;
