import { type ComponentType, useEffect, useState } from 'react';
import type { BackgroundData } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { NuvSpinnerWithoutModal } from './NuvSpinner';

/**
 * Returns the same screens, each changed to load `requiredData` and show a spinner before its content. Loads nothing
 * yet. If the data can't be loaded, the error page offers another try.
 */
export const withRequiredData = (requiredData: BackgroundData, screens: ScreenTable): ScreenTable =>
  Object.fromEntries(
    Object.entries(screens).map(([name, load]) => [
      name,
      async () => {
        const screen = await load();
        const Content =
          typeof screen === 'object' && 'draw' in screen ? screen.draw : (screen as ComponentType);
        function Waiting(props: object) {
          const [there, setThere] = useState(requiredData.isLoaded);
          const [failed, setFailed] = useState(false);
          useEffect(() => {
            if (!there)
              void requiredData.ensureLoaded().then(done => (done ? setThere(true) : setFailed(true)));
          }, [there]);
          if (failed) throw new Error('What the screen needs could not be read');
          return there ? <Content {...props} /> : <NuvSpinnerWithoutModal />;
        }
        return typeof screen === 'object' ? { ...screen, draw: Waiting } : Waiting;
      },
    ]),
  );
