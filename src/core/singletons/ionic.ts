/*
 * Gives Ionic's controllers as facades of two kinds. Those for overlays fetch their code by a
 * dynamic import at the first call of a method, so a call gives a promise. Gestures and navigation
 * are imported along with this module and answer at once.
 */
import { GestureController as GestureControllerService } from '@ionic/angular/gesture-controller';
import { NavController as NavControllerService } from '@ionic/angular/nav-controller';
import { makeLazySingleton, makeSingleton } from './singletons';

// What lies above the page is big, and no part of the first screen.
export const ActionSheetController = makeLazySingleton(
    async () => (await import('@ionic/angular/action-sheet-controller')).ActionSheetController,
);
export const AlertController = makeLazySingleton(
    async () => (await import('@ionic/angular/alert-controller')).AlertController,
);
export const LoadingController = makeLazySingleton(
    async () => (await import('@ionic/angular/loading-controller')).LoadingController,
);
export const ModalController = makeLazySingleton(
    async () => (await import('@ionic/angular/modal-controller')).ModalController,
);
export const PopoverController = makeLazySingleton(
    async () => (await import('@ionic/angular/popover-controller')).PopoverController,
);
export const ToastController = makeLazySingleton(
    async () => (await import('@ionic/angular/toast-controller')).ToastController,
);

/**
 * Using these before there is an injector throws at once, whereas a call on the ones above gives a
 * promise that rejects.
 */
export const GestureController = makeSingleton(GestureControllerService);
export const NavController = makeSingleton(NavControllerService);
