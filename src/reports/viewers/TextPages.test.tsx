import { render, screen } from '@testing-library/react-native';
import { Dimensions, StyleSheet } from 'react-native';
import { TextPages, useFontSize } from './TextPages';

// Rows are only drawn where there is a screen to measure.
jest.mock('@/ui/page/VirtualList', () => ({
  VirtualList: ({ data, renderItem }: any) => data.map(renderItem),
}));

const line = `${'FT000060 Toptan Satış'.padEnd(64)}${'847,50 TL'.padStart(16)}`;

function Page() {
  const [size] = useFontSize();
  return <TextPages lines={[line]} size={size} />;
}

test.each([1, 1.3, 1.6])(
  'the amount at the end of a line isn’t cut off when the device’s texts are %s times as large',
  async fontScale => {
    const window = { width: 360, height: 740, scale: 3, fontScale };
    Dimensions.set({ window, screen: window });
    await render(<Page />);
    const drawn = screen.getByText(line, { normalizer: text => text });
    const { fontSize, height } = StyleSheet.flatten(drawn.props.style);
    const letters = fontSize * (drawn.props.allowFontScaling === false ? 1 : fontScale);
    let page = drawn.parent;
    while (page && !page.props.contentContainerStyle?.width) page = page.parent;
    expect(page!.props.contentContainerStyle.width).toBeGreaterThan(line.length * letters * 0.6);
    expect(height).toBeGreaterThan(letters * 1.2);
  },
);
