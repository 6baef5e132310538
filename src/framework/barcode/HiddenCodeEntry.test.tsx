import { fireEvent, render, screen } from '@testing-library/react-native';
import { useState } from 'react';
import { CodeEntry } from './CodeEntry';
import { CodePageOpener } from './HiddenCodeEntry';

test('on a device a code that is scanned on another page leads to the page for codes, and goes in there', async () => {
  const taken = jest.fn(() => true);
  function Pages() {
    const [isThere, setThere] = useState(false);
    return isThere ? (
      <CodeEntry label="Barkod" testID="barkod" quantity="field" onCode={taken} />
    ) : (
      <CodePageOpener openCodePage={() => setThere(true)} />
    );
  }
  await render(<Pages />);
  const field = screen.getByTestId('sonraki-input');
  await fireEvent.changeText(field, '8690000000012');
  await fireEvent(field, 'submitEditing', {});
  expect(screen.getByTestId('barkod-input')).toBeTruthy();
  expect(taken.mock.calls).toEqual([['8690000000012', '']]);
});
