import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { AndroidConfig, type ConfigPlugin, withAndroidManifest, withDangerousMod } from 'expo/config-plugins';

/** Takes the place of "usesCleartextTraffic": a company's own server in its own network speaks plain HTTP. */
const rules = (domain: string) => `<?xml version="1.0" encoding="utf-8"?>
<network-security-config>
  <base-config cleartextTrafficPermitted="true" />
  <domain-config cleartextTrafficPermitted="false">
    <domain includeSubdomains="true">${domain}</domain>
    <trust-anchors>
      <certificates src="system" />
      <certificates src="@raw/server_authority" />
    </trust-anchors>
  </domain-config>
</network-security-config>
`;

/** Trusts a company's own certificate authority, for its servers' domain only: it can speak for nobody else's. */
export const withAuthority: ConfigPlugin<{ file: string; domain: string }> = (config, { file, domain }) =>
  withAndroidManifest(
    withDangerousMod(config, [
      'android',
      mod => {
        const { projectRoot, platformProjectRoot } = mod.modRequest;
        const resources = join(platformProjectRoot, 'app/src/main/res');
        for (const folder of ['raw', 'xml']) mkdirSync(join(resources, folder), { recursive: true });
        copyFileSync(resolve(projectRoot, file), join(resources, 'raw/server_authority.pem'));
        writeFileSync(join(resources, 'xml/network_security_config.xml'), rules(domain));
        return mod;
      },
    ]),
    mod => {
      AndroidConfig.Manifest.getMainApplicationOrThrow(mod.modResults).$['android:networkSecurityConfig'] =
        '@xml/network_security_config';
      return mod;
    },
  );
