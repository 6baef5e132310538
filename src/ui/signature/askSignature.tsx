/*
 * Opens a dialog in which touches become SVG paths, and turns the drawing into a PNG. A touch is
 * converted from window pixels to path coordinates, appended to strokes and drawn by the Svg.
 * Paths keep their coordinates when the paper changes size; only the visible area around them is
 * computed anew.
 */
import { useRef, useState } from 'react';
import { type GestureResponderEvent, type HostInstance, StyleSheet, Text, View } from 'react-native';
import Svg, { Path, Rect } from 'react-native-svg';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { limitBrowserGestures } from '@/ui/photos/touches';
import { DialogBox, openDialog } from '../dialogs/dialogs';
import { useTooLowForDialog } from '../page/columns';

const TITLE = 'Mobil İmza';

/**
 * Lets somebody sign with a finger below the text that he signs. Returns the signature as a Base64 PNG without prefix,
 * undefined if he cancels.
 */
export const askSignature = (textToSign = ''): Promise<string | undefined> =>
  openDialog<string>(TITLE, close => <SignatureDialog textToSign={textToSign} close={close} />, {
    isQuestion: true,
  });

function SignatureDialog({ textToSign, close }: { textToSign: string; close: (png?: string) => void }) {
  /** SVG paths, one for each time that the finger touched the paper. */
  const [strokes, setStrokes] = useState<readonly string[]>([]);
  // Zero until the first layout. The Svg is mounted only once there is a width, so the divisions
  // by zero below are never drawn.
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 });
  /** What was visible at the last stroke. All of it stays visible if the phone is turned. */
  const [areaAtLastStroke, setAreaAtLastStroke] = useState({ x: 0, y: 0, width, height });
  // Without strokes there is nothing to preserve, so clearing the paper also returns to its plain
  // size at scale 1.
  const signedArea = strokes.length ? areaAtLastStroke : { x: 0, y: 0, width, height };
  // The smaller ratio lets the whole signed area fit. Signed at 400 by 240 and now 300 by 240, the
  // scale is min(0.75, 1) = 0.75.
  const scale = Math.min(width / signedArea.width, height / signedArea.height);
  // Has the proportions of the paper and is centred on the signed area. In the example above it is
  // 400 by 320 and starts at y = (240 - 320) / 2 = -40, so the signature stays in the middle.
  const visibleArea = {
    x: signedArea.x + (signedArea.width - width / scale) / 2,
    y: signedArea.y + (signedArea.height - height / scale) / 2,
    width: width / scale,
    height: height / scale,
  };
  const isLow = useTooLowForDialog();
  // Only what is inside this Svg gets into the PNG: the white ground and the strokes. The guide
  // line is a separate view and stays out.
  const sheet = useRef<Svg>(null);
  const paper = useRef<HostInstance>(null);
  // A ref, so that handlers read the newest corner without a render.
  const paperCorner = useRef({ x: 0, y: 0 });
  const measurePaper = () =>
    paper.current?.measureInWindow((x, y) => {
      paperCorner.current = { x, y };
    });
  /** Returns the touched point as "x y", in the coordinates of the paths. */
  const pointInPath = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) => {
    const [x, y] = [pageX - paperCorner.current.x, pageY - paperCorner.current.y];
    // Reverses the scaling: at scale 0.75 and y = -40, a touch 120 below the corner lies at -40 +
    // 160 = 120 in the paths.
    return `${(visibleArea.x + x / scale).toFixed(1)} ${(visibleArea.y + y / scale).toFixed(1)}`;
  };

  /** Closes the dialog with the signature. Tells the user if there is none yet. */
  function save() {
    // Whitespace is removed because Base64 encoders may break their output into lines.
    if (strokes.length) sheet.current?.toDataURL(png => close(png.replace(/\s/g, '')));
    else infoPanel.updatePanel('shy00072', 'Warning');
  }

  return (
    <DialogBox
      title={TITLE}
      scroll={false}
      buttons={[
        { text: 'Kaydet', color: colors.ACTIONPOSITIVE, disabled: !strokes.length, onPress: save },
        { text: 'Temizle', color: colors.LISTGRAYDARK, onPress: () => setStrokes([]) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      {textToSign ? (
        <Text style={styles.about}>{isLow ? textToSign.replace('\n', ' · ') : textToSign}</Text>
      ) : null}
      <View
        ref={paper}
        accessibilityLabel={translate._('imza')}
        testID="signature"
        onLayout={event => {
          setSize(event.nativeEvent.layout);
          measurePaper();
        }}
        onStartShouldSetResponder={() => true}
        onResponderTerminationRequest={() => false}
        onResponderGrant={event => {
          // Measured again for each touch, because the paper can move in the window without a
          // layout event of its own.
          measurePaper();
          const at = pointInPath(event);
          // Freezes what is visible now. The next render computes the same scale and area from it,
          // so the coordinates don't jump during the stroke.
          setAreaAtLastStroke(visibleArea);
          // A single dot is drawn too: many signatures have one.
          setStrokes(before => [...before, `M${at}L${at}`]);
        }}
        onResponderMove={event => {
          const at = pointInPath(event);
          // Extends the last path only: "M10.0 20.0L10.0 20.0" becomes "M10.0 20.0L10.0 20.0L12.5
          // 21.0". The updater form keeps each point when several moves arrive before a render.
          setStrokes(before => [...before.slice(0, -1), `${before.at(-1)}L${at}`]);
        }}
        style={[styles.paper, limitBrowserGestures('none')]}
      >
        {width ? (
          <View pointerEvents="none">
            <Svg
              ref={sheet}
              width={width}
              height={height}
              viewBox={`${visibleArea.x} ${visibleArea.y} ${visibleArea.width} ${visibleArea.height}`}
            >
              <Rect {...visibleArea} fill="#ffffff" />
              {strokes.map((d, at) => (
                <Path
                  key={at}
                  d={d}
                  fill="none"
                  stroke="#000000"
                  strokeWidth={3}
                  strokeLinecap="round"
                  strokeLinejoin="round"
                />
              ))}
            </Svg>
          </View>
        ) : null}
        <View pointerEvents="none" style={styles.line} />
      </View>
      {isLow ? null : <Text style={styles.hint}>{translate._('imza')}</Text>}
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  about: {
    padding: 12,
    textAlign: 'center',
    fontSize: fonts.FONTSIZETEXTMODAL,
    lineHeight: 24,
    fontWeight: 'bold',
    color: colors.TEXTMODAL,
  },
  paper: { height: 240, flexShrink: 1, backgroundColor: '#ffffff', userSelect: 'none' },
  line: {
    position: 'absolute',
    left: 24,
    right: 24,
    bottom: '20%',
    height: 1,
    backgroundColor: colors.BORDERCOLOR,
  },
  hint: {
    paddingVertical: 8,
    textAlign: 'center',
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.LISTGRAYDARK,
  },
});
