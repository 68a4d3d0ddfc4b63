// Each section of the desk registers itself when it loads.
import './overview/overview.ts'
import './details/details.ts'
