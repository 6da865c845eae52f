import { Injectable } from '@angular/core';
import { NavController } from '@ionic/angular/nav-controller';
import { GOES_BACK } from './history';

/** Tells the browser's history which navigations lead back: those of the arrows in headers, of swiping and of closed forms. */
@Injectable()
export class CoreNavController extends NavController {
    override navigateBack(...[url, options = {}]: Parameters<NavController['navigateBack']>): Promise<boolean> {
        return super.navigateBack(url, { ...options, state: { ...options.state, [GOES_BACK]: true } });
    }
}
