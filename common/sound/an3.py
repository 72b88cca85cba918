import json,numpy as np
