// The store of the offline room.
import { buildStore, field } from './builder';
import { hotChatFields, marker, rootFields, uiFields } from './fields';

/**
 * 'setEnergyData' can be dispatched here as in the class store, but it leaves `energyDataToggle`
 * at false.
 */
export const createRoomStore = () =>
  buildStore({
    root: {
      ...rootFields(),
      isSD: field(false, 'setSD'),
      praiseInfo: field<{ show: symbol; data: unknown }>({ show: marker(), data: null }, 'showPraise', {
        // Praise with the same data twice still changes the state, through the new symbol.
        stores: (data: unknown) => ({ show: marker(), data }),
      }),
      answerResultToggle: field(false, undefined, { hasGetter: false }),
      energyDataToggle: field(false, undefined, { hasGetter: false }),
    },
    modules: { hotChat: hotChatFields(), ui: uiFields() },
    idleActions: ['setPowerMode', 'setEnergyData'],
  });

/**
 * Created on import, so importers of one module instance share it.
 */
export const roomStore = createRoomStore();
