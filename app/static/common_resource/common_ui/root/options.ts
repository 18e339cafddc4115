/*
 * Turns the parameters of a request into the properties of the component that draws it.
 * `CommonUIRoot` picks the function by kind, and the router makes its routes from the same keys.
 * `satisfies` makes the compiler demand an entry for each kind in `ShownByComponent`, while every
 * function keeps its own exact type.
 */
import type { CommonUIType } from '@kit/overlays/names';
import type { OverlayParams } from '@kit/overlays/types';

const withData = (data: OverlayParams) => ({ option: { componentName: data.componentName, data } });

/**
 * `CommonUIRoot.show` handles the three excluded kinds itself, without a component from this
 * table.
 */
type ShownByComponent = Exclude<CommonUIType, 'Preload' | 'Dialog' | 'Toast'>;

/** The properties of each kind's component besides `handlerClose`. Later kinds are drawn above earlier ones. */
export const propertiesOf = {
  EnergyShow: (energyData: OverlayParams, name: string) => ({
    option: { name, componentName: energyData.componentName, energyData, bounding: energyData.bounding },
  }),
  ResultFeedback: (answerData: OverlayParams) => ({ answerData }),
  HelpCenter: ({ skin, componentName }: OverlayParams) => ({ option: { skin: skin || {}, componentName } }),
  ScreenshotAnimation: ({ componentName, base64, screenBounding }: OverlayParams) => ({
    option: { componentName, base64, screenBounding },
  }),
  CameraUpload: withData,
  SinglePraise: withData,
  Knockblackboard: withData,
  BigSkill: withData,
} satisfies Record<ShownByComponent, (data: OverlayParams, name: string) => object>;

export type RenderedKind = keyof typeof propertiesOf;

/**
 * String keys keep the order in which they are written above.
 */
export const renderedKinds = Object.keys(propertiesOf) as RenderedKind[];
