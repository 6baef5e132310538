import { useEffect } from 'react';

/** Makes the name of the icon under the mouse its tooltip, unless its word stands beside it. */
function nameIcon({ target }: Event): void {
  const icon = target instanceof Element ? target.closest<HTMLElement>('[aria-label]') : undefined;
  if (!icon?.matches('button, [role=button], [role=img]')) return;
  icon.title = icon.textContent?.trim() ? '' : (icon.getAttribute('aria-label') ?? '');
}

/** Gives buttons and icons without words their accessible name as tooltip, on all screens and in all dialogs. */
export function useTooltips(): void {
  useEffect(() => {
    document.addEventListener('pointerover', nameIcon);
    return () => document.removeEventListener('pointerover', nameIcon);
  }, []);
}
